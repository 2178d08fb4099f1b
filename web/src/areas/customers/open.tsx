import { Redirect } from "../../core/router";

/** The address of one customer, who is shown over the list. */
export default function OpenCustomer({ uid }: { uid: string }) {
  return <Redirect to={`/clientes?ver=${uid}`} />;
}

import { useEffect } from "react";
import { navigate } from "../../core/router";

/** The address of one customer, who is shown over the list. */
export default function OpenCustomer({ uid }: { uid: string }) {
  useEffect(() => navigate(`/clientes?ver=${uid}`, true), [uid]);
  return null;
}

import { Redirect } from "../../core/router";

/** The address by which payables and account movements name an expense. */
export default function OpenExpense({ uid }: { uid: string }) {
  return <Redirect to={`/gastos/gasto/${uid}`} />;
}

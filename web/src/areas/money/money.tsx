import { Plus } from "lucide-react";
import { Redirect, useQuery } from "../../core/router";
import { SharedPage } from "../../ui";
import { WriteButton } from "./write-button";

export default function MoneyPage() {
  const [query] = useQuery();
  if (query.tab === "gastos") return <Redirect to="/gastos?tab=registro" />;
  return (
    <SharedPage
      screen="dinero"
      title="Dinero"
      subtitle="Cajas y bancos, lo que te deben, lo que debes y cómo viene la caja en las próximas semanas."
      actions={
        <WriteButton icon={Plus} to="/gastos?tab=registro&nuevo=1">
          Registrar gasto
        </WriteButton>
      }
    />
  );
}

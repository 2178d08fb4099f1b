import { SharedPage } from "../../ui";

export default function MoneyPage() {
  return (
    <SharedPage
      screen="dinero"
      title="Dinero"
      subtitle="Cajas y bancos, lo que te deben, lo que debes y cómo viene la caja en las próximas semanas."
    />
  );
}

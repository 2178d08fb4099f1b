import { Plus, Repeat } from "lucide-react";
import { useState } from "react";
import { choices } from "../../base";
import { call } from "../../core/backend";
import { ListPage, Loaded, Notice, useLoad } from "../../ui";
import Recurring from "../money/recurring";
import { WriteButton } from "../money/write-button";
import { Categories } from "./categories";
import { Planner } from "./planner";
import { Register } from "./register";
import { Summary } from "./summary";
import "./expenses.css";

const TABS = choices({
  resumen: "Resumen",
  registro: "Registro de gastos",
  categorias: "Categorías y presupuesto",
  fijos: "Gastos fijos",
  equilibrio: "¿Cuánto necesito vender?",
});

export default function ExpensesPage() {
  const [months, setMonths] = useState(6);
  const insights = useLoad(() => call("expense_insights", { months }), [months]);
  const changed = insights.reload;
  const content = {
    resumen: (
      <Loaded from={insights} label="Sumando tus gastos…">
        {data => <Summary insights={data} />}
      </Loaded>
    ),
    registro: <Register changed={changed} />,
    categorias: <Categories spending={insights.data?.categories ?? []} changed={changed} />,
    fijos: (
      <>
        <Notice title="Gastos que se repiten">
          Arriendo, internet, el plan del celular, una suscripción. Anótalos aquí una vez: ORVANE te los recuerda en el
          calendario de Dinero y los usa para proyectar tu caja. Cuando los pagues, regístralos como gasto y elige «¿Es
          un pago recurrente?».
        </Notice>
        <Recurring changed={changed} />
      </>
    ),
    equilibrio: (
      <Loaded from={insights} label="Calculando tu punto de equilibrio…">
        {data => <Planner insights={data} months={months} onMonths={setMonths} />}
      </Loaded>
    ),
  };
  return (
    <ListPage
      title="Gastos"
      subtitle={
        "Anota todo lo que gastas —bencina, comida, viajes, arriendo, estudios— " +
        "y mira cuánto necesitas vender para cubrirlo."
      }
      tabs={TABS}
      actions={tab => (
        <>
          {tab === "fijos" && (
            <WriteButton variant="secondary" icon={Repeat} to="/gastos?tab=fijos&nuevo=1">
              Nuevo gasto fijo
            </WriteButton>
          )}
          <WriteButton icon={Plus} to="/gastos?tab=registro&nuevo=1">
            Registrar gasto
          </WriteButton>
        </>
      )}
    >
      {tab => (
        <>
          {tab === "categorias" && insights.error && <Notice tone="danger">{insights.error}</Notice>}
          {content[tab]}
        </>
      )}
    </ListPage>
  );
}

import { proposedDate, todayIso } from "../../base";
import type { PurchaseOrderDetail } from "../../base/api";
import { call } from "../../core/backend";
import { navigate, useRoute } from "../../core/router";
import {
  Card,
  DateField,
  EditorPage,
  Loaded,
  TextArea,
  useConfirmation,
  useLoad,
  useStoredValue,
  useToast,
} from "../../ui";
import { useVat } from "../business/vat";
import { useFreeLines } from "../documents/free-lines";
import { costHeader } from "../documents/kinds";
import { SupplierPicker } from "../suppliers/supplier-picker";
import { costingOf, reread } from "./costing";
import { asInput, editable, LinesCard, SummaryCard, typedWithVat } from "./lines";
import { useNewProducts } from "./new-products";
import { chosen, readSupplier, type Supplier } from "./supplier-choice";

interface Opened {
  /** The draft that is being changed. */
  order: PurchaseOrderDetail | null;
  supplier: Supplier | null;
}

export default function OrderEditorPage({ uid }: { uid?: string }) {
  const { query } = useRoute();
  const opened = useLoad(async (): Promise<Opened> => {
    const order = uid ? await call("purchase_order", { uid }) : null;
    return { order, supplier: await readSupplier(order?.supplier_uid ?? query.proveedor, order?.supplier_name) };
  }, []);
  return <Loaded from={opened}>{data => <OrderEditor {...data} onSaved={opened.set} />}</Loaded>;
}

function OrderEditor({ order, supplier: known, onSaved }: Opened & { onSaved(opened: Opened): void }) {
  const { rate_ppm, missing } = useVat();
  const toast = useToast();
  const [supplier, setSupplier] = useStoredValue(known, order);
  const [date, setDate] = useStoredValue<string | null>(order?.issue_date ?? todayIso(), order);
  const [typedArrival, setArrival] = useStoredValue(order?.expected_date, order);
  const expected = proposedDate(typedArrival, date, 7);
  const [notes, setNotes] = useStoredValue(order?.notes ?? "", order);
  const [lines, setLines] = useStoredValue(() => editable(order?.lines ?? []), order);
  const [withVat, setWithVat] = useStoredValue(() => typedWithVat(order?.lines), order);
  const costing = costingOf(rate_ppm, withVat);
  const free = useFreeLines({
    title: "¿Pedir a $0?",
    price: costHeader(costing.withVat, rate_ppm !== null),
    meant: "Lo que recibas con esta orden entrará a bodega con ese costo.",
  });

  const missed = useNewProducts();
  const doubted = useConfirmation({
    title: "¿Está bien así?",
    action: "Guardar igual",
    hint: "Lo que recibas con esta orden se suma a ese producto.",
    declined: "Corrige la orden antes de guardarla.",
  });

  async function save() {
    await free.allow(lines);
    const completed = await missed.complete(lines);
    const input = {
      supplier_uid: chosen(supplier).uid,
      issue_date: date ?? "",
      expected_date: expected,
      lines: asInput(completed, costing),
      notes,
    };
    const uid = order?.uid ?? null;
    const saved = await doubted.run(confirmed =>
      call("save_purchase_order", { input: { ...input, confirmed }, uid }, order),
    );
    onSaved({ order: saved, supplier }); // once saved it is this order, also when issuing it then fails
    return saved;
  }
  const finish = ({ number, uid }: PurchaseOrderDetail, what: string) => {
    toast("success", `${number} ${what}.`);
    navigate(`/compras/oc/${uid}`, true);
  };
  async function issue() {
    const saved = await save();
    finish(await call("issue_purchase_order", { uid: saved.uid }, saved), "emitida");
  }

  return (
    <EditorPage
      back={{ label: "Volver", to: "/compras" }}
      title={order ? `Editar ${order.number}` : "Nueva orden de compra"}
      subtitle="Lo que le pides al proveedor. No mueve stock ni dinero hasta que recibas la mercadería."
      action="Guardar borrador"
      onSave={async () => finish(await save(), "guardada como borrador")}
      further={{ action: "Guardar y emitir", onSave: issue }}
      disabled={lines.length === 0}
      side={<SummaryCard lines={lines} costing={costing} />}
    >
      {missing}
      <Card>
        <div className="document-head">
          <SupplierPicker supplier={supplier} onChange={setSupplier} autoFocus={!supplier} />
          <div className="document-dates">
            <DateField label="Fecha de la orden" value={date} onChange={setDate} />
            <DateField far label="Llegada estimada" value={expected} onChange={setArrival} />
          </div>
        </div>
      </Card>
      <LinesCard
        lines={lines}
        setLines={setLines}
        supplierUid={supplier?.uid}
        costing={costing}
        onWithVat={withVat => {
          setLines(reread(lines, costingOf(rate_ppm, withVat)));
          setWithVat(withVat);
        }}
        stocks
      />
      <Card>
        <TextArea
          label="Observaciones"
          optional
          placeholder="Condiciones, lugar de entrega, contacto…"
          value={notes}
          onChange={setNotes}
        />
      </Card>
      {free.dialog}
      {missed.dialog}
      {doubted.dialog}
    </EditorPage>
  );
}

import { useState } from "react";
import { addDays, choices, formatMoney, mulDiv, proposedDate, todayIso } from "../../base";
import type { ExpenseCategory, RecurringDue, RecurringItem, SupplierSummary } from "../../base/api";
import { call } from "../../core/backend";
import { navigate } from "../../core/router";
import {
  Checkbox,
  DateField,
  FormPanel,
  field,
  MoneyField,
  NewName,
  QtyField,
  Segmented,
  SelectField,
  TextArea,
  TextField,
  useFields,
  useLoad,
  useToast,
} from "../../ui";
import { SettledNotice } from "../business/reason-to-void";
import { MissingRate } from "../business/vat";
import { isOutside } from "../money/accounts";
import { type PaidWith, PaymentFields, paidOn, USUAL_PAYMENT } from "../money/payment-fields";
import { countedHint, WagesNotice } from "../money/wages-notice";
import { SupplierPicker } from "../suppliers/supplier-picker";
import { feeDue, isFee, quantityText } from "./parts";
import { RecurringField, useRecurringDue } from "./recurring-field";

const blank = () => ({
  recurring: null as RecurringItem | null,
  description: "",
  category: null as number | null,
  date: todayIso() as string | null,
  unit: null as number | null,
  quantity: 1000 as number | null,
  taxIncluded: false,
  supplier: null as SupplierSummary | null,
  paid: true,
  ...(USUAL_PAYMENT as PaidWith),
  /** Undefined until it is typed: 30 days after the expense. */
  due: undefined as string | null | undefined,
  notes: "",
});
type Draft = ReturnType<typeof blank>;

interface Fields {
  draft: Draft;
  change(part: Partial<Draft>): void;
}

interface ExpenseFormProps {
  /** The id or name of the one to begin with, if it is an active one. */
  category?: string | null;
  /** What it is, what it cost and the account that paid it, where another page knows them. */
  description?: string | null;
  amount?: number | null;
  account?: string | null;
  onSaved(): void;
  onClose(): void;
}

const paidWith = ({ method, account, paidOn }: Draft): PaidWith => ({ method, account, paidOn });
const dueOf = ({ due, date }: Draft, fee: boolean) =>
  fee && date && due === undefined ? feeDue(date) : proposedDate(due, date, 30);

export function ExpenseForm({ category: wanted, onSaved, onClose, ...known }: ExpenseFormProps) {
  const toast = useToast();
  const [draft, change, setDraft] = useFields(() => ({
    ...blank(),
    description: known.description ?? "",
    unit: known.amount ?? null,
    account: known.account ?? null,
  }));
  const [noted, setNoted] = useState(0);
  const categories = useLoad(() => call("expense_categories"), []);
  const active = categories.data ?? [];
  const withId = (id: number | null) => active.find(each => each.id === id);
  const begun = active.find(each => wanted === String(each.id) || wanted === each.name);
  const category = withId(draft.category) ?? begun ?? active.find(each => each.name === "Otros") ?? active[0];
  const { date, unit, quantity, taxIncluded, paid, method, account } = draft;
  const due = useRecurringDue(draft.recurring?.id ?? null, date);
  const total = unit && quantity ? mulDiv(unit, quantity, 1000) : 0;

  async function register() {
    const input = {
      category_id: category!.id,
      supplier_uid: draft.supplier?.uid,
      date: date!,
      description: draft.description,
      total_minor: total,
      tax_included: taxIncluded,
      quantity_milli: quantity,
      unit_minor: unit,
      recurring_id: draft.recurring?.id,
      recurring_due: due?.date,
      notes: draft.notes,
      ...(paid
        ? { paid_method: method, paid_account_uid: account, paid_on: paidOn(draft, date) }
        : { due_date: dueOf(draft, isFee(category?.name)) ?? addDays(date!, 30) }),
    };
    const saved = await call("register_expense", { input });
    const state = saved.payment_state === "pagado" ? " y pagado" : ": queda en Dinero que debes";
    toast("success", `${saved.number} registrado${state}.`);
    return saved;
  }
  async function saveAndOpen() {
    const { uid } = await register();
    onClose();
    navigate(`/gastos/gasto/${uid}`);
  }
  async function saveAndGoOn() {
    const { payments } = await register();
    onSaved();
    // A pile of receipts has one day and comes from one till. Its VAT, a debt or money from outside is of one receipt.
    const ownMoney = payments.some(payment => !isOutside({ name: payment.account }));
    setDraft({ ...blank(), category: category!.id, date, method, account: ownMoney ? account : null });
    setNoted(noted + 1);
  }
  return (
    <FormPanel
      key={noted}
      title="Registrar gasto"
      subtitle="Queda en tu historial y en la auditoría. Si te equivocas, se anula con motivo."
      action="Registrar gasto"
      disabled={!total || !draft.description.trim() || !category || !date || (paid && !paidOn(draft, date))}
      onSave={saveAndOpen}
      further={{ action: "Guardar y anotar otro", onSave: saveAndGoOn }}
      onClose={onClose}
    >
      <RecurringChoice draft={draft} change={change} due={due} />
      <TextField
        label="¿En qué gastaste?"
        placeholder="Ej. bencina 93, almuerzo con cliente, pasaje a Santiago"
        {...field(draft, change, "description")}
        maxLength={200}
        autoFocus
      />
      <div className="columns">
        <CategoryField
          categories={active}
          category={category}
          onChoose={id => change({ category: id })}
          onAdded={categories.set}
        />
        <DateField label="Fecha del gasto" {...field(draft, change, "date")} />
        <WagesNotice category={category} />
      </div>
      <SettledNotice day={date} taxed={taxIncluded} />
      <Amount draft={draft} change={change} total={total} />
      <SupplierPicker optional supplier={draft.supplier} onChange={supplier => change({ supplier })} />
      <Payment draft={draft} change={change} fee={isFee(category?.name)} />
      <TextArea label="Notas" optional rows={2} maxLength={1000} {...field(draft, change, "notes")} />
    </FormPanel>
  );
}

function RecurringChoice({ draft, change, due }: Fields & { due?: RecurringDue | null }) {
  const { recurring: before, description, unit, category } = draft;
  /** What was typed stays; what the former one proposed goes with it. */
  const choose = (recurring: RecurringItem | null) =>
    change({
      recurring,
      description: !description || description === before?.description ? (recurring?.description ?? "") : description,
      unit: !unit || unit === before?.amount_minor ? (recurring?.amount_minor ?? null) : unit,
      category: recurring?.category_id ?? category,
    });
  return <RecurringField value={draft.recurring?.id ?? null} due={due} onChange={choose} />;
}

interface CategoryFieldProps {
  categories: ExpenseCategory[];
  category?: ExpenseCategory;
  onChoose(id: number): void;
  onAdded(categories: ExpenseCategory[]): void;
}

function CategoryField({ categories, category, onChoose, onAdded }: CategoryFieldProps) {
  const [creating, setCreating] = useState<boolean>();
  async function create(name: string) {
    const all = await call("add_expense_category", { name, fixed: false });
    onAdded(all);
    onChoose(Math.max(...all.map(each => each.id)));
    setCreating(false);
  }
  if (creating)
    return <NewName label="Nueva categoría" maxLength={60} onCreate={create} onBack={() => setCreating(false)} />;
  return (
    <SelectField
      label="Categoría"
      autoFocus={creating === false}
      hint={
        isFee(category?.name)
          ? "Anota el total bruto de la boleta."
          : (countedHint({ category }) ?? (category?.behavior === "fijo" ? "Gasto fijo" : "Gasto variable"))
      }
      value={String(category?.id ?? "")}
      onChange={id => (id === "nueva" ? setCreating(true) : onChoose(Number(id)))}
      options={[
        ...(category ? [] : [{ value: "", label: "" }]),
        ...categories.map(({ id, name }) => ({ value: String(id), label: name })),
        { value: "nueva", label: "+ Nueva categoría…" },
      ]}
    />
  );
}

function Amount({ draft, change, total }: Fields & { total: number }) {
  const { unit, quantity } = draft;
  const several = quantity && quantityText(quantity, unit ?? 0);
  return (
    <>
      <div className="columns">
        <MoneyField
          label={several ? "Valor de cada uno" : "Valor"}
          hint="Lo que pagaste por unidad (litro, almuerzo, noche…)."
          {...field(draft, change, "unit")}
        />
        <QtyField
          label="Cantidad"
          error={quantity ? undefined : "Revisa la cantidad"}
          {...field(draft, change, "quantity")}
        />
      </div>
      <div className="box line">
        {several || "Total del gasto"}
        <strong className="push">{formatMoney(total)}</strong>
      </div>
      <Checkbox
        label="El valor incluye IVA"
        hint="Márcalo solo si tienes factura: ese IVA es crédito en tu F29, salvo el de lo que sirve a ventas exentas."
        {...field(draft, change, "taxIncluded")}
      />
      {draft.taxIncluded && <MissingRate />}
    </>
  );
}

const PAID = choices({ si: "Sí, ya lo pagué", no: "No, queda por pagar" });

const Payment = ({ draft, change, fee }: Fields & { fee: boolean }) => (
  <>
    <Segmented
      label="¿Ya lo pagaste?"
      options={PAID}
      value={draft.paid ? "si" : "no"}
      onChange={answer => change({ paid: answer === "si" })}
    />
    {fee && (
      <p className="small muted">
        Si le retuviste impuesto, déjalo por pagar: abona el líquido hoy, y lo retenido cuando pagues el F29 (código
        151). Lo retenido sale de «Sueldos e impuestos», adonde traspasas el F29.
      </p>
    )}
    {draft.paid ? (
      <div className="columns">
        <PaymentFields value={paidWith(draft)} onChange={change} date={draft.date} />
      </div>
    ) : (
      <DateField
        far
        label="Vence"
        hint="Aparece en Dinero que debes y en el calendario de pagos."
        value={dueOf(draft, fee)}
        onChange={due => change({ due })}
      />
    )}
  </>
);

import { choices, formatMoney, netFromGross, normalizeText } from "../../base";
import type { CategoryRow, CostSheet, ProductKind, ProductSummary, StockPolicy } from "../../base/api";
import { call } from "../../core/backend";
import { useSession } from "../../core/session";
import {
  Checkbox,
  FormPanel,
  field,
  Notice,
  QtyField,
  Segmented,
  SelectField,
  TextField,
  useFields,
  useLoad,
  useToast,
} from "../../ui";
import { CategoryChooser } from "./category-chooser";
import { policyOf, STOCK_POLICIES, UNITS } from "./choices";
import { CostField } from "./cost-field";
import { PriceField } from "./price-field";
import {
  costSheetTotals,
  EMPTY_COST_SHEET,
  formatRatio,
  isUsed,
  marginOnPrice,
  markupOnCost,
  pesosOf,
  type TypedPrice,
} from "./pricing";

const USUAL_UNIT = { producto: "un", servicio: "sv" };

const formOf = (product: ProductSummary | undefined, name: string, firstCategory: string | undefined) => ({
  kind: product?.kind ?? ("producto" as ProductKind),
  name: product?.name ?? name,
  sku: product?.sku ?? "",
  unit: product?.unit ?? "un",
  /** The main one first. */
  categories: product
    ? [product.category_uid, ...product.extra_category_uids].filter(uid => uid !== null)
    : firstCategory
      ? [firstCategory]
      : [],
  price: { net: product?.price_minor ?? null, gross: product?.gross_price_minor ?? null } as TypedPrice,
  taxable: product?.taxable ?? true,
  cost: product?.cost_e4 ? pesosOf(product.cost_e4) : (null as number | null),
  sheet: isUsed(product?.cost_sheet ?? null) ? product!.cost_sheet : (null as CostSheet | null),
  /** What there is of a new product, and the least that there should be of an old one. */
  stock: product?.min_milli || null,
  policy: product?.stock_policy ?? ("general" as StockPolicy),
});
type ProductForm = ReturnType<typeof formOf>;

const common = (form: ProductForm) => ({
  name: form.name,
  sku: form.sku,
  unit: form.unit,
  price_minor: form.price.net ?? 0,
  gross_price_minor: form.price.gross,
  taxable: form.taxable,
  category_uid: form.categories[0] ?? null,
  extra_category_uids: form.categories.slice(1),
  stock_policy: form.kind === "producto" ? form.policy : null,
});

const newProduct = (form: ProductForm) => ({
  ...common(form),
  kind: form.kind,
  cost_minor: form.cost ?? 0,
  cost_sheet: form.sheet,
  initial_stock_milli: form.kind === "producto" ? form.stock : null,
});

/** Costs travel only when the user changed them and they are his to change. */
function patchOf(form: ProductForm, product: ProductSummary, costs: boolean) {
  const patch = { ...common(form), min_milli: form.stock ?? 0 };
  if (!costs || product.cost_paid) return patch;
  const typed = !form.sheet && (form.cost ?? 0) !== pesosOf(product.cost_e4);
  return {
    ...patch,
    cost_sheet: form.sheet ?? (product.cost_sheet ? EMPTY_COST_SHEET : null),
    cost_minor: typed ? (form.cost ?? 0) : null,
  };
}

/** What the customer pays stays as it was typed, with VAT in it or without. */
const stillPaid = ({ net, gross }: TypedPrice, taxable: boolean, rate: number): TypedPrice => ({
  net: gross === null ? net : taxable ? netFromGross(gross, rate) : gross,
  gross,
});

interface ProductEditorProps {
  /** Left out for a new one. */
  product?: ProductSummary;
  /** What a new one was called where it was missed: in a purchase, which brings its stock. */
  name?: string;
  categories: CategoryRow[];
  firstCategory?: string;
  rate: number | null;
  onManage?(): void;
  onSaved(product: ProductSummary): void;
  onClose(): void;
}

export function ProductEditor(props: ProductEditorProps) {
  const { product, name, categories, firstCategory, rate, onManage, onSaved, onClose } = props;
  const { can } = useSession();
  const toast = useToast();
  const known = categories.some(category => category.uid === firstCategory);
  const [form, change] = useFields(() => formOf(product, name ?? "", known ? firstCategory : undefined), product);
  const goods = form.kind === "producto";
  const costs = !product || can("costos.ver");
  const cost = form.sheet && isUsed(form.sheet) ? costSheetTotals(form.sheet, rate).unit_cost_clp : form.cost;

  async function save() {
    const saved = product
      ? await call("update_product", { uid: product.uid, patch: patchOf(form, product, costs) }, product)
      : await call("add_product", { input: newProduct(form) });
    toast("success", product ? "Producto actualizado." : `${saved.name} agregado.`);
    onSaved(saved);
  }

  return (
    <FormPanel
      width={640}
      title={product ? "Editar producto" : "Nuevo producto o servicio"}
      subtitle={product && "El nuevo precio se usa en los documentos que crees desde ahora."}
      action={product ? "Guardar cambios" : "Guardar"}
      disabled={!form.name.trim() || (!!product && !form.sku.trim())}
      onSave={save}
      onClose={onClose}
    >
      <Identity form={form} change={change} stored={!!product} />
      <CategoryChooser
        categories={categories}
        chosen={form.categories}
        onChange={categories => change({ categories })}
        onManage={product ? undefined : onManage}
      />
      <PriceField rate={rate} taxable={form.taxable} {...field(form, change, "price")} />
      {rate !== null && (
        <Checkbox
          label="Afecto a IVA"
          hint="Desmárcalo si el producto o servicio está exento."
          value={form.taxable}
          onChange={taxable => change({ taxable, price: stillPaid(form.price, taxable, rate) })}
        />
      )}
      {costs && (
        <CostField
          cost={cost}
          sheet={form.sheet}
          stored={product?.cost_sheet ?? null}
          unit={form.unit}
          rate={rate}
          fixed={product?.cost_paid}
          hint={
            product?.has_movements
              ? "Vale también para lo que ya vendiste. Corrígelo antes de tu próxima compra"
              : undefined
          }
          onChange={change}
        />
      )}
      {goods && <Stock form={form} change={change} stored={!!product} arrives={name !== undefined} />}
      {costs && <MarginNote price={form.price.net} cost={cost} />}
      {!product && goods && !!form.stock && !cost && (
        <Notice tone="warning" title="¿Cuánto te costó lo que ya tienes?">
          Sin el costo no se sabe cuánto ganas. Si ahora no lo tienes, guarda igual: valdrá el de tu próxima compra, o
          el que escribas después, también para lo que vendas antes.
        </Notice>
      )}
    </FormPanel>
  );
}

interface PartProps {
  form: ProductForm;
  change(part: Partial<ProductForm>): void;
  /** The product exists already. */
  stored: boolean;
}

/** Of a new product: the one that has its name already. */
function useNamesake(name: string, stored: boolean) {
  const wanted = stored ? "" : normalizeText(name);
  const alike = useLoad(async () => (wanted ? call("search_products", { query: wanted }) : []), [wanted], 300);
  return alike.data?.find(other => normalizeText(other.name) === wanted);
}

function Identity({ form, change, stored }: PartProps) {
  const namesake = useNamesake(form.name, stored);
  return (
    <>
      {!stored && (
        <Segmented
          label="Tipo"
          value={form.kind}
          onChange={kind => change({ kind, unit: form.unit === USUAL_UNIT[form.kind] ? USUAL_UNIT[kind] : form.unit })}
          options={choices({ producto: "Producto (lleva stock)", servicio: "Servicio" })}
        />
      )}
      <div className="columns">
        <TextField
          className="wide"
          label="Nombre"
          autoFocus
          hint={namesake && `Ya tienes uno con este nombre: ${namesake.sku}`}
          {...field(form, change, "name")}
        />
        <TextField
          label="Código"
          data-holds="code"
          optional={!stored}
          placeholder={stored ? undefined : "Se genera si lo dejas vacío"}
          {...field(form, change, "sku")}
        />
        <SelectField label="Unidad" options={UNITS} {...field(form, change, "unit")} />
      </div>
    </>
  );
}

const Stock = ({ form, change, stored, arrives }: PartProps & { arrives: boolean }) => (
  <div className="columns">
    {!arrives && (
      <QtyField
        label={stored ? "Stock mínimo" : "Stock inicial"}
        optional
        suffix={form.unit}
        {...field(form, change, "stock")}
        hint={
          stored
            ? "Bajo este nivel el producto aparece en “Poco stock”."
            : "Lo que había antes de la primera venta o compra que anotes. Cuenta desde hoy: con otra fecha, usa " +
              "“Agregar stock”."
        }
      />
    )}
    <SelectField
      label="Si no hay stock"
      options={STOCK_POLICIES}
      {...field(form, change, "policy")}
      hint={policyOf(form.policy).hint}
    />
  </div>
);

function MarginNote({ price, cost }: { price: number | null; cost: number | null }) {
  if (!price || !cost) return null;
  return (
    <Notice tone={price < cost ? "danger" : "info"} title={`Ganas ${formatMoney(price - cost)} por unidad, sin IVA.`}>
      Margen sobre la venta: {formatRatio(marginOnPrice(price, cost), 2)} · Ganancia sobre el costo:{" "}
      {formatRatio(markupOnCost(price, cost), 2)}
    </Notice>
  );
}

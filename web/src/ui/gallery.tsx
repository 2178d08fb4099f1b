import {
  Bell,
  FileText,
  Package,
  Pencil,
  Plus,
  Printer,
  ShoppingCart,
  Tag,
  Trash2,
  TrendingUp,
  Truck,
  Users,
} from "lucide-react";
import { type ReactNode, useRef, useState } from "react";
import { createRoot } from "react-dom/client";
import { navigate, useQuery, useRoute } from "../app/router";
import * as ui from ".";
import "./styles.css";
import "../app/app.css";

// Every block and every shape, with invented data: `npm run dev`, then /src/ui/gallery.html. Not part of the program.

const pause = (ms: number) => new Promise(done => setTimeout(done, ms));

interface Sale {
  uid: string;
  number: string;
  date: string;
  customer: string;
  state: "Pagada" | "Por cobrar" | "Atrasada";
  total: number;
  paid: number;
}
const NAMES = [
  "Comercial Los Robles SpA",
  "Ana Pérez Soto",
  "Panadería El Trigal Ltda.",
  "José Ñancupil",
  "Ferretería Central de Ñuñoa y Compañía Limitada",
];
const SALES: Sale[] = Array.from({ length: 20_000 }, (_, i) => ({
  uid: `v${i}`,
  number: `VEN-${String(20_000 - i).padStart(6, "0")}`,
  date: ui.addDays("2026-03-14", -Math.floor(i / 12)),
  customer: NAMES[(i * 7) % NAMES.length]!,
  state: (["Pagada", "Por cobrar", "Pagada", "Atrasada"] as const)[i % 4]!,
  total: 1990 + ((i * 7919) % 900_000),
  paid: i % 2 ? 0 : 1990 + ((i * 7919) % 900_000),
}));
const STATE_TONES = { Pagada: "success", "Por cobrar": "warning", Atrasada: "danger" } as const;

const SALE_COLUMNS: ui.Columns<Sale> = [
  { key: "number", header: "Número", width: "8rem", render: sale => <strong>{sale.number}</strong> },
  { key: "date", header: "Fecha", width: "7rem", render: sale => ui.formatDate(sale.date) },
  { key: "customer", header: "Cliente", render: sale => sale.customer },
  {
    key: "state",
    header: "Estado",
    width: "8rem",
    render: sale => <ui.Badge tone={STATE_TONES[sale.state]}>{sale.state}</ui.Badge>,
  },
  { key: "total", header: "Total", width: "8rem", align: "right", render: sale => ui.formatMoney(sale.total) },
  {
    key: "balance",
    header: "Saldo",
    width: "8rem",
    align: "right",
    render: sale =>
      sale.total > sale.paid ? <span className="text-warning">{ui.formatMoney(sale.total - sale.paid)}</span> : "—",
  },
];

function List() {
  const [query, setQuery] = useQuery();
  const [creating, setCreating] = useState(false);
  const sales = ui.useSearch(async text => {
    await pause(30);
    const wanted = ui.normalizeText(text);
    return SALES.filter(sale => ui.normalizeText(sale.number + sale.customer).includes(wanted));
  });
  const seen = SALES.find(sale => sale.uid === query.ver);
  return (
    <ui.ListPage
      title="Vender"
      subtitle="Cotizaciones, ventas y facturas internas. Ninguno de estos documentos es tributario."
      actions={
        <>
          <ui.Button icon={Plus} keys="Alt N" onClick={() => navigate("/editor")}>
            Nueva venta
          </ui.Button>
          <ui.Button variant="secondary" onClick={() => setCreating(true)}>
            Nuevo cliente
          </ui.Button>
        </>
      }
      tabs={[
        { value: "ventas", label: "Ventas" },
        { value: "cotizaciones", label: "Cotizaciones" },
        { value: "por_cobrar", label: "Por cobrar", count: 14 },
        { value: "borradores", label: "Borradores", count: 0 },
      ]}
    >
      {tab => (
        <>
          {tab === "ventas" && (
            <div className="tiles">
              <ui.StatTile
                label="Ventas del mes"
                icon={TrendingUp}
                value={ui.formatMoney(12_345_678)}
                hint="132 ventas"
              />
              <ui.StatTile
                label="Por cobrar"
                value={ui.formatMoney(2_450_000)}
                tone="warning"
                hint="14 documentos"
                onClick={() => setQuery({ tab: "por_cobrar" })}
              />
              <ui.StatTile label="Atrasado" value={ui.formatMoney(189_990)} tone="danger" onClick={() => {}} active />
              <ui.StatTile label="Ganancia" value={ui.formatMoneyShort(3_250_000)} tone="success" />
            </div>
          )}
          {tab === "borradores" ? (
            <ui.DataTable
              label="Borradores"
              columns={SALE_COLUMNS}
              rows={[]}
              rowKey={sale => sale.uid}
              empty={
                <ui.EmptyState
                  icon={FileText}
                  title="Sin ventas en esta vista"
                  text="Lo que guardes sin efectuar queda aquí."
                  action={<ui.Button>Crear la primera</ui.Button>}
                />
              }
            />
          ) : (
            <ui.SearchList
              search={sales}
              placeholder="Buscar por número o cliente (ej. VEN-000123, Pérez)"
              filters={
                <ui.SelectField
                  aria-label="Bodega"
                  value=""
                  onChange={() => {}}
                  options={[{ value: "", label: "Todas las bodegas" }]}
                />
              }
              label="Ventas"
              columns={SALE_COLUMNS}
              rowKey={sale => sale.uid}
              onOpen={sale => setQuery({ ver: sale.uid })}
            />
          )}
          {seen && (
            <ui.Drawer
              title={
                <>
                  {seen.number}
                  <ui.Badge tone={STATE_TONES[seen.state]}>{seen.state}</ui.Badge>
                </>
              }
              subtitle={seen.customer}
              onClose={() => setQuery({ ver: null })}
              footer={
                <>
                  <ui.Button variant="ghost">Editar</ui.Button>
                  <ui.Button onClick={() => navigate("/registro")}>Ver la venta</ui.Button>
                </>
              }
            >
              <div className="stack loose">
                <div className="tiles">
                  <ui.StatTile label="Total" value={ui.formatMoney(seen.total)} />
                  <ui.StatTile label="Pagado" value={ui.formatMoney(seen.paid)} />
                </div>
                <ui.DetailList
                  items={[
                    { label: "Fecha", value: ui.formatDate(seen.date) },
                    { label: "Cliente", value: seen.customer },
                    {
                      label: "Dirección",
                      value: "Av. Providencia 1234, oficina 56, Providencia, Santiago, Región Metropolitana",
                    },
                  ]}
                />
                <section className="stack tight">
                  <h3>Últimas ventas</h3>
                  <div>
                    {SALES.slice(0, 4).map(sale => (
                      <ui.Row key={sale.uid} onClick={() => {}}>
                        <strong>{sale.number}</strong>
                        <span className="muted">{ui.formatDate(sale.date)}</span>
                        <ui.Badge tone="success">Pagada</ui.Badge>
                        <span className="push">{ui.formatMoney(sale.total)}</span>
                      </ui.Row>
                    ))}
                  </div>
                </section>
              </div>
            </ui.Drawer>
          )}
          {creating && <CustomerForm onClose={() => setCreating(false)} />}
        </>
      )}
    </ui.ListPage>
  );
}

function CustomerForm({ onClose }: { onClose(): void }) {
  const toast = ui.useToast();
  const [kind, setKind] = useState<"persona" | "empresa">("persona");
  const [form, setForm] = useState({ name: "", rut: "", notes: "" });
  const [limit, setLimit] = useState<number | null>(null);
  const [credit, setCredit] = useState(true);
  const save = async () => {
    await pause(400);
    if (form.rut) throw new Error("el RUT no es válido: revisa el dígito verificador");
    toast("success", `Cliente ${form.name} agregado.`);
    onClose();
  };
  return (
    <ui.FormPanel
      title="Nuevo cliente"
      subtitle="Solo el nombre es obligatorio. Lo demás es opcional."
      action="Guardar cliente"
      width={620}
      disabled={!form.name.trim()}
      onSave={save}
      onClose={onClose}
    >
      <ui.Segmented
        label="Tipo de cliente"
        value={kind}
        onChange={setKind}
        options={[
          { value: "persona", label: "Persona" },
          { value: "empresa", label: "Empresa" },
        ]}
      />
      <div className="columns">
        <ui.TextField label="Nombre" value={form.name} onChange={name => setForm({ ...form, name })} autoFocus />
        <ui.TextField
          label="RUT"
          optional
          placeholder="12.345.678-5"
          hint="Se valida el dígito verificador."
          value={form.rut}
          onChange={rut => setForm({ ...form, rut })}
        />
        <ui.MoneyField
          label="Monto de crédito (cupo)"
          hint="Te avisamos si una venta lo supera."
          value={limit}
          onChange={setLimit}
          disabled={!credit}
        />
      </div>
      <ui.Checkbox
        label="Habilitar crédito para este cliente"
        hint="Todo es opcional: puedes darle crédito a un familiar o amigo sin documentos."
        checked={credit}
        onChange={setCredit}
      />
      <ui.TextArea label="Notas" optional value={form.notes} onChange={notes => setForm({ ...form, notes })} />
    </ui.FormPanel>
  );
}

interface Product {
  uid: string;
  sku: string;
  name: string;
  price: number;
  stock: number;
}
const PRODUCTS: Product[] = [
  "Taladro percutor 18V",
  'Tala árboles 20"',
  "Broca para hormigón 8 mm",
  "Martillo",
  'Caja de clavos 2"',
  "Taladro de banco",
].map((name, i) => ({ uid: `p${i}`, sku: `P-00${i}`, name, price: 4990 * (i + 1), stock: i * 3000 }));
async function findProducts(text: string) {
  await pause(text.startsWith("lento") ? 1500 : 60);
  if (text.includes("falla")) throw new Error("no se pudo leer la base de datos");
  return PRODUCTS.filter(product => ui.normalizeText(product.name).includes(ui.normalizeText(text)));
}

interface Line extends ui.PricedLine {
  key: number;
  description: string;
}

function Editor() {
  const toast = ui.useToast();
  const [customer, setCustomer] = useState<string | null>(null);
  const [date, setDate] = useState<string | null>(ui.todayIso());
  const [lines, setLines] = useState<Line[]>([
    {
      key: ui.newKey(),
      description: "Taladro percutor 18V",
      qty_milli: 3000,
      unit_price_minor: 1990,
      discount_ppm: 125_000,
      taxable: true,
    },
  ]);
  const editor = useRef<ui.LineEditorHandle>(null);
  const picker = useRef<HTMLInputElement>(null);
  const totals = ui.documentTotals(lines, 190_000);

  const add = (description: string, unit_price_minor: number) => {
    const same = lines.find(line => line.description === description);
    const line = same ?? {
      key: ui.newKey(),
      description,
      qty_milli: 0,
      unit_price_minor,
      discount_ppm: 0,
      taxable: true,
    };
    const more = { ...line, qty_milli: line.qty_milli + 1000 };
    setLines(same ? lines.map(old => (old === same ? more : old)) : [...lines, more]);
    editor.current?.focus(line.key, "qty_milli");
  };

  return (
    <ui.EditorPage
      back={{ label: "Volver", to: "/" }}
      title="Nueva venta"
      subtitle="Queda como borrador hasta que la marques como efectuada."
      action="Guardar y continuar"
      disabled={lines.length === 0}
      onSave={async () => {
        await pause(300);
        toast("success", `VEN-000124 guardada: ${ui.formatMoney(totals.total_minor)}.`);
      }}
      side={
        <ui.Card title="Resumen">
          <ui.Totals
            items={[
              totals.discount_minor > 0 && { label: "Descuentos", value: `− ${ui.formatMoney(totals.discount_minor)}` },
              { label: "Subtotal sin impuesto", value: ui.formatMoney(totals.net_minor) },
              { label: "IVA (19 %)", value: ui.formatMoney(totals.tax_minor) },
              { label: "Total", value: ui.formatMoney(totals.total_minor), strong: true },
            ]}
          />
        </ui.Card>
      }
    >
      <ui.Card>
        <div className="columns">
          <ui.Picker
            className="wide"
            label="Cliente"
            placeholder="Buscar cliente por nombre o RUT… (vacío = cliente ocasional)"
            search={async text => {
              await pause(40);
              return NAMES.filter(name => ui.normalizeText(name).includes(ui.normalizeText(text)));
            }}
            itemKey={name => name}
            render={name => (
              <>
                <strong>{name}</strong>
                <span className="muted push">76.123.456-0</span>
              </>
            )}
            extras={text => [
              {
                label: (
                  <>
                    <Plus size={16} className="text-accent" />
                    Crear cliente “{text}”
                  </>
                ),
                pick: () => setCustomer(text),
              },
            ]}
            onPick={setCustomer}
            chosen={customer && <strong>{customer}</strong>}
            changeLabel="Cambiar cliente"
            onClear={() => setCustomer(null)}
          />
          <ui.DateField label="Fecha" value={date} onChange={setDate} />
          <ui.DateField label="Válida hasta" optional value={null} onChange={() => {}} />
        </div>
      </ui.Card>
      <ui.Card title="Productos y servicios" flush>
        <ui.LineEditor
          ref={editor}
          label="Productos y servicios"
          lines={lines}
          onChange={setLines}
          lineName={line => line.description}
          adder={picker}
          columns={[
            { kind: "text", field: "description", header: "Descripción" },
            {
              kind: "qty",
              field: "qty_milli",
              header: "Cantidad",
              width: "5.5rem",
              finishes: true,
              wrong: line => !line.qty_milli,
            },
            { kind: "money", field: "unit_price_minor", header: "Precio unitario", width: "7.5rem" },
            { kind: "percent", field: "discount_ppm", header: "Desc.", width: "5.5rem" },
            {
              key: "total",
              header: "Total",
              width: "6.5rem",
              align: "right",
              render: line => <strong>{ui.formatMoney(ui.lineAmounts(line).net)}</strong>,
            },
          ]}
        >
          <ui.Picker
            ref={picker}
            bare
            onlyTyped
            limit={10}
            label="Agregar producto o servicio"
            placeholder="Agregar producto: escribe nombre o código y presiona Enter"
            search={findProducts}
            itemKey={product => product.uid}
            render={product => (
              <>
                <span className="mono muted">{product.sku}</span>
                <span className="grow">{product.name}</span>
                <span className={product.stock ? "muted" : "text-danger"}>stock {ui.formatQty(product.stock)}</span>
                <strong>{ui.formatMoney(product.price)}</strong>
              </>
            )}
            extras={text => [{ label: `Agregar “${text}” como línea libre (sin producto)`, pick: () => add(text, 0) }]}
            onPick={product => add(product.name, product.price)}
          />
        </ui.LineEditor>
      </ui.Card>
      <References />
    </ui.EditorPage>
  );
}

interface Reference {
  key: number;
  kind: string;
  folio: string;
  date: string | null;
}
const newReference = (): Reference => ({ key: ui.newKey(), kind: "801", folio: "", date: null });

function References() {
  const [references, setReferences] = useState<Reference[]>([newReference()]);
  return (
    <ui.Card title="Referencias" subtitle="Órdenes de compra, guías de despacho, pedidos de internet." flush>
      <ui.LineEditor
        label="Referencias"
        lines={references}
        onChange={setReferences}
        blank={newReference}
        addLabel="Agregar referencia"
        columns={[
          {
            kind: "select",
            field: "kind",
            header: "Tipo",
            width: "13rem",
            options: [
              { value: "801", label: "Orden de compra (OC)" },
              { value: "52", label: "Guía de despacho" },
            ],
          },
          { kind: "text", field: "folio", header: "N.º o folio", placeholder: "Ej. 4500012345" },
          { kind: "date", field: "date", header: "Fecha", width: "11rem" },
        ]}
      />
    </ui.Card>
  );
}

function Record() {
  const [dialog, setDialog] = useState<"anular" | "pago" | null>(null);
  const [amount, setAmount] = useState<number | null>(189_990);
  const toast = ui.useToast();
  const close = () => setDialog(null);
  return (
    <>
      <ui.RecordPage
        back={{ label: "Ventas", to: "/" }}
        title="VEN-000123"
        badges={
          <>
            <ui.Badge tone="warning">Por cobrar</ui.Badge>
            <ui.Badge tone="warning">Pendiente de documentación</ui.Badge>
          </>
        }
        subtitle="Comercial Los Robles SpA · 14-03-2026 · Crédito 30 días"
        actions={
          <>
            <ui.Button onClick={() => setDialog("pago")}>Registrar pago</ui.Button>
            <ui.Button variant="secondary" icon={Printer}>
              Imprimir
            </ui.Button>
            <ui.Button variant="ghost" onClick={() => setDialog("anular")}>
              Anular
            </ui.Button>
          </>
        }
        notices={
          <ui.Notice
            tone="warning"
            title="Esta venta está pendiente de documentación tributaria"
            actions={
              <>
                <ui.Button size="sm">Marcar como documentada</ui.Button>
                <ui.Button size="sm" variant="ghost">
                  Recordármelo después
                </ui.Button>
              </>
            }
          >
            Si corresponde, emite la factura o boleta en el sistema oficial y luego anota aquí su número.
          </ui.Notice>
        }
        side={
          <>
            <ui.Card title="Montos">
              <ui.Totals
                items={[
                  { label: "Subtotal sin impuesto", value: "$159.655" },
                  { label: "IVA (19 %)", value: "$30.335" },
                  { label: "Total", value: "$189.990", strong: true },
                  { label: "Pagado", value: "$0", tone: "success" },
                  { label: "Saldo", value: "$189.990", tone: "warning" },
                ]}
              />
            </ui.Card>
            <ui.Card title="Ganancia de la venta" subtitle="Lo que te queda después del costo de los productos">
              <ui.Totals
                items={[
                  { label: "Costo de lo vendido", value: "$98.000" },
                  { label: "Ganancia", value: "$61.655", tone: "success", strong: true },
                ]}
              />
            </ui.Card>
          </>
        }
      >
        <ui.Card title="Detalle">
          <ui.Table
            columns={[
              { key: "d", header: "Descripción", render: (product: Product) => product.name },
              { key: "q", header: "Cantidad", align: "right", render: () => "2,5" },
              { key: "p", header: "Precio", align: "right", render: product => ui.formatMoney(product.price) },
              {
                key: "t",
                header: "Total",
                align: "right",
                render: product => <strong>{ui.formatMoney(product.price * 2.5)}</strong>,
              },
            ]}
            rows={PRODUCTS.slice(0, 4)}
          />
        </ui.Card>
        <ui.Card title="Pagos recibidos" flush>
          <ui.Row>
            <strong>PAG-000045</strong>
            <span className="muted">14-03-2026</span>
            <span>Transferencia</span>
            <span className="push">$50.000</span>
          </ui.Row>
          <ui.Row onClick={() => {}}>
            <strong>PAG-000046</strong>
            <span className="muted">20-03-2026</span>
            <span>Efectivo</span>
            <span className="push">$139.990</span>
          </ui.Row>
        </ui.Card>
        <ui.Card
          title="Documentos"
          actions={
            <ui.Button size="sm" variant="ghost" icon={Plus}>
              Adjuntar
            </ui.Button>
          }
        >
          <p className="muted">Sin documentos adjuntos.</p>
        </ui.Card>
        <ui.Card title="Historial">
          <ui.Timeline
            entries={[
              { text: "Venta creada como borrador", when: ui.formatMoment("2026-03-14T15:00:00Z") },
              { text: "Venta efectuada: se descontó el stock", when: ui.formatMoment("2026-03-14T15:04:00Z") },
            ]}
          />
        </ui.Card>
      </ui.RecordPage>
      {dialog === "anular" && (
        <ui.ReasonDialog
          title="Anular VEN-000123"
          action="Anular venta"
          placeholder="Ej. el cliente desistió de la compra"
          onClose={close}
          onSave={async reason => {
            toast("info", `VEN-000123 anulada: ${reason}`);
            close();
          }}
        >
          Se devolverá el stock y la venta dejará de contar en tus números. La venta no se borra: queda anulada, con su
          motivo, en la auditoría.
        </ui.ReasonDialog>
      )}
      {dialog === "pago" && (
        <ui.FormDialog
          title="Registrar pago"
          action="Registrar"
          busyAction="Registrando…"
          disabled={!amount}
          onClose={close}
          onSave={async () => {
            await pause(300);
            throw new Error("el pago supera el saldo de la venta");
          }}
        >
          <p>
            Saldo pendiente de VEN-000123: <strong>$189.990</strong>. Puedes registrar un abono menor.
          </p>
          <ui.MoneyField label="Monto recibido" value={amount} onChange={setAmount} autoFocus />
        </ui.FormDialog>
      )}
    </>
  );
}

function Settings() {
  const toast = ui.useToast();
  const [name, setName] = useState("Comercial Los Robles SpA");
  const [rate, setRate] = useState<number | null>(190_000);
  const [theme, setTheme] = useState<"claro" | "oscuro">("claro");
  return (
    <div className="stack">
      <ui.PageHeader title="Configuración" />
      <ui.SettingsSection
        title="Datos del negocio"
        subtitle="Aparecen en tus cotizaciones y documentos internos. Solo el nombre es obligatorio."
        onSave={async () => toast("success", "Datos guardados.")}
      >
        <div className="columns">
          <ui.TextField label="Nombre del negocio" value={name} onChange={setName} />
          <ui.TextField
            label="RUT"
            optional
            value=""
            onChange={() => {}}
            error="El dígito verificador no corresponde."
          />
          <ui.PercentField label="Tasa de IVA que aplicas" optional value={rate} onChange={setRate} />
        </div>
      </ui.SettingsSection>
      <ui.SettingsSection
        title="Apariencia"
        subtitle="Preferencias de este computador. No cambian los datos del negocio."
      >
        <ui.Segmented
          label="Tema"
          value={theme}
          onChange={setTheme}
          options={[
            { value: "claro", label: "Claro" },
            { value: "oscuro", label: "Oscuro" },
          ]}
        />
        <div className="line">
          {ui.ACCENTS.map(accent => (
            <ui.Button key={accent.id} variant="secondary" onClick={() => ui.applyAccent(accent.id)}>
              <ui.AccentSwatch accent={accent.id} />
              {accent.label}
            </ui.Button>
          ))}
        </div>
      </ui.SettingsSection>
    </div>
  );
}

const MONTHS = Array.from({ length: 12 }, (_, index) => ui.addMonths("2026-01", index));

function Blocks() {
  const toast = ui.useToast();
  const [text, setText] = useState("Taladro");
  const [usd, setUsd] = useState<number | null>(150_050);
  const [qty, setQty] = useState<number | null>(2500);
  const [date, setDate] = useState<string | null>("2026-03-14");
  const [month, setMonth] = useState("2026-03");
  const variants = ["primary", "secondary", "ghost", "subtle", "danger"] as const;
  const tones = ["neutral", "accent", "success", "warning", "danger", "info"] as const;
  return (
    <div className="stack">
      <ui.PageHeader title="Bloques" />
      <ui.Card title="Botones">
        <div className="stack">
          {(["sm", "md", "lg"] as const).map(size => (
            <div key={size} className="line">
              {variants.map(variant => (
                <ui.Button key={variant} {...{ variant, size }} icon={Plus}>
                  Guardar
                </ui.Button>
              ))}
              <ui.Button size={size} disabled>
                Guardando…
              </ui.Button>
              <ui.IconButton icon={Pencil} label="Editar" />
            </div>
          ))}
        </div>
      </ui.Card>
      <ui.Card title="Campos">
        <div className="columns">
          <ui.TextField label="Nombre" value={text} onChange={setText} hint="Como lo verá el cliente." />
          <ui.TextField label="Plazo" suffix="días" value="30" onChange={() => {}} />
          <ui.MoneyField label="Valor en dólares" currency="USD" value={usd} onChange={setUsd} />
          <ui.QtyField label="Cantidad" suffix="kg" value={qty} onChange={setQty} />
          <ui.SelectField
            label="Unidad"
            value="un"
            onChange={() => {}}
            options={[{ value: "un", label: "Unidad (un)" }]}
          />
          <ui.DateField label="Vence el" min="2026-03-10" value={date} onChange={setDate} />
          <ui.MonthBar value={month} onChange={setMonth} max="2026-12" />
          <ui.TextField label="Deshabilitado" disabled value="No se puede cambiar" onChange={() => {}} />
        </div>
      </ui.Card>
      <ui.Card title="Gráficos">
        <div className="stack">
          <ui.BarChart
            title="Ventas por mes"
            rowHeader="Mes"
            rows={MONTHS}
            rowLabel={ui.formatMonthShort}
            series={[{ label: "Ventas", value: month => 900_000 + ((Number(month.slice(5)) * 7919) % 11) * 310_000 }]}
          />
          <ui.BarChart
            title="Ventas y gastos por mes"
            rowHeader="Mes"
            rows={MONTHS}
            rowLabel={ui.formatMonthShort}
            series={[
              { label: "Ventas netas", value: month => Number(month.slice(5)) * 300_000 },
              { label: "Utilidad", value: month => Number(month.slice(5)) * 200_000 - 900_000 },
            ]}
          />
          <ui.Meter label="Presupuesto" value={70} max={100} />
          <ui.Meter label="Presupuesto" value={95} max={100} tone="warning" />
        </div>
      </ui.Card>
      <ui.Card title="Mensajes">
        <div className="stack">
          <div className="line">
            {tones.map(tone => (
              <ui.Badge key={tone} tone={tone}>
                {tone}
              </ui.Badge>
            ))}
            <ui.Badge tone="accent" icon={Truck}>
              En camino
            </ui.Badge>
          </div>
          {(["info", "success", "warning", "danger"] as const).map(tone => (
            <ui.Notice key={tone} tone={tone} title={tone === "warning" ? "Revisa el stock" : undefined}>
              Un mensaje que explica qué pasó y qué se puede hacer ahora.
            </ui.Notice>
          ))}
          <div className="line">
            {(["info", "success", "warning", "danger"] as const).map(tone => (
              <ui.Button
                key={tone}
                variant="secondary"
                size="sm"
                onClick={() => toast(tone, "Copia guardada en la carpeta que elegiste.")}
              >
                Toast {tone}
              </ui.Button>
            ))}
          </div>
          <ui.Spinner />
        </div>
      </ui.Card>
    </div>
  );
}

const PAGES: Record<string, { title: string; icon: typeof Bell; page: () => ReactNode }> = {
  inicio: { title: "Lista", icon: ShoppingCart, page: List },
  editor: { title: "Editor", icon: Package, page: Editor },
  registro: { title: "Registro", icon: FileText, page: Record },
  ajustes: { title: "Ajustes", icon: Users, page: Settings },
  bloques: { title: "Bloques", icon: Tag, page: Blocks },
};

function Gallery() {
  const { segments } = useRoute();
  const Page = PAGES[segments[0]!]?.page ?? Trash2;
  return (
    <div className="frame">
      <nav className="side" style={innerWidth < 1200 ? { width: 68, overflow: "hidden" } : undefined}>
        {Object.entries(PAGES).map(([id, { title, icon: Icon }]) => (
          <a key={id} className="side-item" href={`#/${id}`}>
            <Icon size={18} />
            {title}
          </a>
        ))}
      </nav>
      <div className="frame-column">
        <header className="top-bar" style={{ height: 56 }} />
        <main key={segments[0]} className="frame-page">
          <div>
            <Page />
          </div>
        </main>
      </div>
    </div>
  );
}

createRoot(document.getElementById("root")!).render(
  <ui.ToastProvider>
    <Gallery />
  </ui.ToastProvider>,
);

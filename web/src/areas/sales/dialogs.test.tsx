// @vitest-environment jsdom

import { act } from "react";
import { expect, test } from "vitest";
import { todayIso } from "../../base";
import type { CustomerCard, DocLine, ProductSummary, SaleDetail } from "../../base/api";
import { BackendError, call, SAVED_ELSEWHERE } from "../../core/backend";
import "../../core/desktop";
import { fakeBackend } from "../../core/fake";
import { useLoad } from "../../ui";
import { click, draw, field, labelled, settle, type } from "../../ui/testing";
import { ReasonToVoid, SettledNotice } from "../business/reason-to-void";
import {
  DocumentBoletasDialog,
  EffectSaleDialog,
  MarkDocumentedDialog,
  RegisterPaymentDialog,
  VoidSaleDialog,
} from "./dialogs";
import EditorRoute from "./editor";

const TAXED = { lines: [{ taxable: true }], totals: { tax_minor: 190 } } as SaleDetail;
const EXEMPT = { lines: [{ taxable: false }], totals: { tax_minor: 0 } } as SaleDetail;
const BEFORE_A_RATE = { ...EXEMPT, lines: TAXED.lines };

test.each<[string, SaleDetail, string | null, string[], boolean?]>([
  ["a taxed sale", TAXED, null, ["Boleta", "Factura"]],
  ["a mixed one", { ...TAXED, lines: [...EXEMPT.lines, ...TAXED.lines] }, "Boleta exenta", ["Boleta", "Factura"]],
  ["a business's", { ...TAXED, wants_invoice: true }, null, ["Factura", "Boleta"]],
  ["an exempt one", EXEMPT, null, ["Boleta exenta", "Factura exenta"]],
  ["an exempt one that was noted otherwise", EXEMPT, "Factura", ["Factura exenta", "Boleta exenta"]],
  ["one from before there was a rate", BEFORE_A_RATE, "Boleta", ["Boleta", "Factura", "Factura exenta"]],
  ["one of a business without VAT", BEFORE_A_RATE, null, ["Boleta exenta", "Factura exenta"], false],
])(
  "%s is documented on its own day, with a kind that fits its VAT",
  async (_, amounts, doc_kind, kinds, vat = true) => {
    const external_ref = { doc_kind, issue_date: "2025-03-10" } as SaleDetail["external_ref"];
    const sale = { ...amounts, uid: "v1", number: "VEN-000001", external_ref };
    const { calls } = fakeBackend({ mark_documented: () => sale });
    await draw(<MarkDocumentedDialog sale={sale} vatEnabled={vat} onDone={() => {}} onClose={() => {}} />);
    const offered = [...document.querySelectorAll("option")].map(option => option.value);
    expect(offered).toEqual(expect.arrayContaining(kinds));
    expect(offered.filter(kind => kind.includes("exenta")).length > 0).toBe(amounts.totals.tax_minor === 0);
    await click("Guardar");
    const reference = { doc_kind: kinds[0], issue_date: "2025-03-10" };
    expect(calls).toMatchObject([["mark_documented", { reference }]]);
  },
);

test("a document's number that another sale has is stored once the user confirms it", async () => {
  const sale = { ...TAXED, uid: "v1", number: "VEN-000002", issue_date: "2025-03-10" };
  const fake = fakeBackend({
    mark_documented: () => Promise.reject(new BackendError("por_confirmar", "Ya anotaste «Boleta 105»")),
  });
  await draw(<MarkDocumentedDialog sale={sale} vatEnabled onDone={() => {}} onClose={() => {}} />);
  await click("Guardar");
  expect(document.body.textContent).toContain("Ya anotaste «Boleta 105»");
  const cancels = [...document.querySelectorAll("button")].filter(one => one.textContent === "Cancelar");
  await act(async () => cancels.at(-1)!.click());
  expect(document.body.textContent).toContain("Revisa el número del documento.");
  await click("Guardar");
  fake.handlers.mark_documented = () => sale;
  await click("Guardar igual");
  expect(fake.calls.map(([, args]) => (args as { reference: { shared: boolean } }).reference.shared)).toEqual([
    false,
    false,
    true,
  ]);
});

test("the sales with a boleta are marked as they are shown for the chosen days", async () => {
  const pending = { first: "2025-03-01", last: "2025-03-31", count: 43, total_minor: 990, tax_minor: 158, invoices: 2 };
  const { calls } = fakeBackend({
    boletas_to_document: ({ last }) => (last === "2025-03-31" ? pending : { ...pending, count: 1, total_minor: 119 }),
    document_boletas: () => null,
  });
  await draw(<DocumentBoletasDialog pending={pending} onDone={() => {}} onClose={() => {}} />);
  expect(document.body.textContent).toMatch(/43 ventas.*IVA \$158.*\$990.*Quedan fuera 2 ventas/);
  await type(labelled("Hasta"), "15-03-2025");
  await click("Marcar 1 venta");
  const marked = { first: "2025-03-01", last: "2025-03-15", seenMinor: 119 };
  expect(calls.at(-1)).toEqual(["document_boletas", marked]);
});

const DRAFT = {
  issue_date: "2025-03-10",
  timeline: [],
  terms: null,
  lines: [],
  paid_before: [],
  beyond: { left_minor: 0, given_back: [] },
} as unknown as SaleDetail;

test.each([
  ["was noted afterwards", "2025-03-12", "2025-03-10"],
  ["waited as a draft", "2025-03-10", todayIso()],
])("a cash sale that %s proposes the day of its payment", async (_, noted, paid_on) => {
  const sale = { ...DRAFT, timeline: [{ at: `${noted}T15:00:00Z`, text: "" }] };
  const { calls } = fakeBackend({ effect_sale: () => sale });
  await draw(<EffectSaleDialog sale={sale} onDone={() => {}} onClose={() => {}} />);
  expect(document.body.textContent!.includes("La venta es del 10-03-2025")).toBe(paid_on !== "2025-03-10");
  await click("Confirmar venta");
  expect(calls.at(-1)).toMatchObject(["effect_sale", { input: { paid_on } }]);
});

test("a sale on credit is due 30 days after its own date, whenever it is noted", async () => {
  const { calls } = fakeBackend({ effect_sale: () => DRAFT });
  await draw(<EffectSaleDialog sale={DRAFT} onDone={() => {}} onClose={() => {}} />);
  await act(async () => labelled("A crédito").click());
  await click("Confirmar venta");
  expect(calls.at(-1)).toMatchObject(["effect_sale", { input: { mode: "credito", due_date: "2025-04-09" } }]);
});

test("a sale that says nothing of its payment proposes the credit that its customer has", async () => {
  const customer = { credit_enabled: true, payment_terms_days: 45 } as CustomerCard;
  const { calls } = fakeBackend({ effect_sale: () => DRAFT, customer: () => customer });
  await draw(<EffectSaleDialog sale={{ ...DRAFT, customer_uid: "c1" }} onDone={() => {}} onClose={() => {}} />);
  await click("Confirmar venta");
  expect(calls.at(-1)).toMatchObject(["effect_sale", { input: { mode: "credito", due_date: "2025-04-24" } }]);
});

test("the sale of an earlier month's quote asks for its day, which payment and debt follow", async () => {
  const timeline = [{ at: "2025-03-10T15:00:00Z", text: "" }];
  const sale = { ...DRAFT, timeline, quote_uid: "q1", quote_number: "COT-000001", quote_date: "2025-02-20" };
  const { calls } = fakeBackend({ effect_sale: () => DRAFT });
  await draw(<EffectSaleDialog sale={sale} onDone={() => {}} onClose={() => {}} />);
  expect(document.body.textContent).toContain("COT-000001 es de febrero 2025.");
  await type(labelled("Fecha de la venta"), "25-02-2025");
  expect(document.body.textContent).not.toContain("COT-000001 es de febrero 2025.");
  await click("Confirmar venta");
  await act(async () => labelled("A crédito").click());
  await click("Confirmar venta");
  const effected = calls.filter(([name]) => name === "effect_sale").map(([, args]) => args);
  expect(effected).toMatchObject([
    { input: { issue_date: "2025-02-25", paid_on: "2025-02-25" } },
    { input: { issue_date: "2025-02-25", due_date: "2025-03-27" } },
  ]);
});

test("a quote that became a sale doesn't say whether its customer has paid", async () => {
  const sale = { ...DRAFT, customer_uid: "c1", quote_uid: "q1" };
  const { calls } = fakeBackend({ effect_sale: () => DRAFT, customer: () => ({}) as CustomerCard });
  await draw(<EffectSaleDialog sale={sale} onDone={() => {}} onClose={() => {}} />);
  await click("Confirmar venta");
  expect(document.body.textContent).toContain("Elige si te paga al contado o a crédito.");
  await act(async () => labelled("Al contado").click());
  await click("Confirmar venta");
  const effected = calls.filter(([name]) => name === "effect_sale").map(([, args]) => args);
  expect(effected).toMatchObject([{ input: { mode: "contado" } }]);
});

test("what was paid for the voided sale goes with the one in its place, and only the rest is paid", async () => {
  const payment = (amount_minor: number, account: string) =>
    ({ amount_minor, account, method: "Transferencia", date: "2025-03-11" }) as SaleDetail["payments"][0];
  const paid_before = [payment(1000, "Banco"), payment(500, "Caja")];
  const { calls } = fakeBackend({ effect_sale: () => DRAFT });
  const confirm = async (total_minor: number, ...answers: string[]) => {
    const sale = { ...DRAFT, paid_before, total_minor };
    await draw(<EffectSaleDialog key={total_minor} sale={sale} onDone={() => {}} onClose={() => {}} />);
    for (const answer of answers) {
      await click("Confirmar venta");
      await click(answer);
    }
  };
  await confirm(1500);
  await click("Confirmar venta");
  await confirm(1200, "Me pagaron $1.200", "Me pagaron $1.500");
  await confirm(1900);
  await click("Confirmar venta");
  expect(document.body.textContent).toMatch(/paga los \$400 que faltan.*Elige si te paga/);
  await act(async () => labelled("Al contado").click());
  await click("Confirmar venta");
  await act(async () => document.querySelector<HTMLInputElement>("[type=checkbox]")!.click());
  await click("Confirmar venta");
  const effected = calls.filter(([name]) => name === "effect_sale").map(([, args]) => (args as any).input);
  expect(effected.map(({ mode, method, keeps_minor }) => [mode, method, keeps_minor])).toEqual([
    ["contado", "Transferencia", 1500],
    ["contado", "Transferencia", 1200],
    ["contado", "Transferencia", 1500],
    ["contado", "Efectivo", 1500],
    ["contado", "Efectivo", 0],
  ]);
});

const outdated = () => Promise.reject(new BackendError("cambiado", "cambió en otra ventana"));

test.each([
  [EffectSaleDialog, "effect_sale", "Confirmar venta", [{}, {}]],
  [
    RegisterPaymentDialog,
    "register_payment",
    "Registrar",
    [
      { seenMinor: 68_598, amountMinor: 68_598 },
      { seenMinor: 38_598, amountMinor: 38_598 },
    ],
  ],
] as const)(
  "what another window changed is shown anew, and only that is confirmed: %o",
  async (Dialog, name, button, asked) => {
    const was = { ...DRAFT, commercial_state: "efectuada", total_minor: 68_598, paid_minor: 0 } as const;
    const is = { ...was, total_minor: 38_598 };
    const sales = [was, is];
    const fake = fakeBackend({
      sale: () => sales.shift()!,
      settled_months: () => ({ closed: [], declared: [], late: [], imported: [] }),
      [name]: outdated,
    });
    function Page() {
      const sale = useLoad(() => call("sale", { uid: "v1" }), []).data;
      return sale && <Dialog sale={sale} onDone={() => {}} onClose={() => {}} />;
    }
    await draw(<Page />);
    await act(async () => void dispatchEvent(new Event(SAVED_ELSEWHERE))); // what he is deciding by stays
    await click(button);
    const [action] = [...document.querySelectorAll("footer button")].slice(-1) as HTMLButtonElement[];
    expect(action!.disabled).toBe(true); // a second press confirms nothing unread
    await settle(600);
    expect(document.body.textContent).toMatch(/\$38\.598.*cambió en otra ventana/);
    fake.handlers[name] = () => is;
    await click(button);
    expect(fake.calls.filter(([command]) => command === name).map(([, args]) => args)).toMatchObject(asked);
  },
);

test("what another window changed in a draft comes under what is typed, and both are saved", async () => {
  const line = (description: string, units: number, unit_price_minor: number) => ({
    ...{ product_uid: null, description, qty_milli: units * 1000, unit_price_minor, gross_price_minor: null },
    ...{ discount_ppm: 0, taxable: true },
  });
  const draft = (...lines: object[]) => ({ ...DRAFT, doc_type: "VEN", notes: "", lines }) as unknown as SaleDetail;
  const fake = fakeBackend({
    sale: () => draft(line("Flete", 1, 990), line("Corte", 1, 500), line("Caja", 1, 100)),
    promotions: () => [],
    save_sale: outdated,
  });
  await draw(<EditorRoute uid="v1" />);
  await type(document.querySelector("textarea")!, "Entregar el lunes");
  await type(field("Cantidad de Flete"), "3");
  await act(async () => field("Quitar Caja").click());
  fake.handlers.sale = () => draft(line("Armado", 1, 700), line("Flete", 1, 1990), line("Caja", 1, 100));
  await click("Guardar y continuar");
  await settle(600);
  await click("Guardar y continuar");
  expect(fake.calls.filter(([command]) => command === "save_sale").map(([, args]) => args)).toMatchObject([
    { input: { lines: [line("Flete", 3, 990), line("Corte", 1, 500)] } },
    { input: { notes: "Entregar el lunes", lines: [line("Armado", 1, 700), line("Flete", 3, 1990)] } },
  ]);
});

test("a sale of more than there is says so before it counts", async () => {
  const product = (uid: string, sellable_milli: number, kind = "producto") =>
    ({ uid, name: uid, kind, sellable_milli }) as ProductSummary;
  const products = [
    product("Bici", 2000),
    product("Casco", -1000),
    product("Luz", 5000),
    product("Ajuste", 0, "servicio"),
    product("Rueda trasera", 0),
    product("Rueda", 4000),
  ];
  const sold = [
    ["Bici", 1000],
    ["Bici", 2000],
    ["Casco", 1000],
    ["Luz", 5000],
    ["Ajuste", 1000],
  ];
  const texts = ["Corte", "Rueda"].map((description, place) => ({ line_no: 7 + place, description, qty_milli: 9000 }));
  const lines = [...sold.map(([product_uid, qty_milli]) => ({ product_uid, qty_milli })), ...texts] as DocLine[];
  const { calls } = fakeBackend({
    product: ({ uid }) => products.find(product => product.uid === uid)!,
    search_products: ({ query }) => products.filter(({ name }) => name.startsWith(query)),
    effect_sale: () => DRAFT,
  });
  await draw(<EffectSaleDialog sale={{ ...DRAFT, lines }} onDone={() => {}} onClose={() => {}} />);
  expect(document.body.textContent).toContain("El stock no alcanza: Bici (hay 2), Casco (hay 0), Rueda (hay 4).");

  await click("Confirmar venta");
  await act(async () => document.querySelector<HTMLInputElement>("[type=checkbox]")!.click());
  expect(document.body.textContent).toContain("El stock no alcanza: Bici (hay 2), Casco (hay 0).");
  await click("Confirmar venta");
  const effected = calls.filter(([name]) => name === "effect_sale").map(([, args]) => args);
  expect(effected).toMatchObject([{ input: { goods_lines: [8] } }, { input: { goods_lines: [] } }]);
});

test("whoever voids something of a settled month learns what follows", async () => {
  const sale = {
    ...{ uid: "v1", number: "VEN-000001", issue_date: "2025-03-10", payments: [{ date: "2025-04-02" }] },
    ...{ commercial_state: "efectuada", documentation_state: "documentada", external_ref: null },
  } as unknown as SaleDetail;
  const settled = { closed: ["2025-03", "2025-04"], declared: ["2025-03"], late: [], imported: [] };
  const { calls } = fakeBackend({ settled_months: () => settled });
  await draw(<VoidSaleDialog sale={sale} onDone={() => {}} onClose={() => {}} />);
  expect(calls).toEqual([
    ["settled_months", { booked: ["2025-03-10", "2025-04-02"], taxed: ["2025-03-10"], direction: "venta" }],
  ]);
  expect(document.body.textContent).toContain("Los libros de marzo 2025, abril 2025 están cerrados");
  expect(document.body.textContent).toMatch(/F29 de marzo 2025 ya está declarado.*nota de crédito con fecha de hoy/);

  fakeBackend({ settled_months: () => ({ closed: [], declared: [], late: ["2025-03"], imported: [] }) });
  const late = { title: "Anular", action: "Anular", onSave: async () => {}, onClose: () => {} };
  await draw(<ReasonToVoid {...late} booked={[]} taxed={["2025-03-10"]} notedAt="2025-05-01T12:00:00Z" />);
  expect(document.body.textContent).toMatch(/después de declarar el F29 de marzo 2025.*quítalo allá/);
  expect(document.body.textContent).not.toContain("tipo 61");
});

test("whoever voids a sale whose goods were counted says how many there are", async () => {
  const sale = { uid: "v1", number: "VEN-000001", payments: [] } as unknown as SaleDetail;
  for (const [answer, countHolds] of [
    ["Hay 10, como ahora", true],
    ["Hay 15: volvieron", false],
  ] as const) {
    const { calls } = fakeBackend({
      void_sale: args => {
        if (args.countHolds === null) throw new BackendError("contado", "Después contaste Taladro\n10\n15");
        return sale;
      },
    });
    await draw(<VoidSaleDialog sale={sale} onDone={() => {}} onClose={() => {}} />);
    await type(document.querySelector("textarea")!, "Nunca ocurrió");
    await click("Anular venta");
    expect(document.body.textContent).toContain("Después contaste Taladro.");
    await click(answer);
    expect(calls.at(-1)).toEqual(["void_sale", { uid: "v1", reason: "Nunca ocurrió", countHolds }]);
  }
});

test("whoever writes something for a settled month learns it before saving", async () => {
  const { calls } = fakeBackend({
    settled_months: ({ taxed }) => ({ closed: ["2025-03"], declared: taxed, late: [], imported: [] }),
  });
  await draw(<SettledNotice day={todayIso()} />);
  expect(calls).toEqual([]);
  await draw(<SettledNotice day="2025-03-10" taxed={false} />);
  expect(document.body.textContent).toContain("Los libros de marzo 2025 están cerrados");
  expect(document.body.textContent).not.toContain("F29");

  // What a register declared, no record of the business changes.
  const settled = { closed: [], declared: ["2025-03"], late: [] };
  for (const [day, imported] of [
    ["2025-03-11", []],
    ["2025-03-12", ["2025-03"]],
  ] as const) {
    fakeBackend({ settled_months: () => ({ ...settled, imported: [...imported] }) });
    await draw(<SettledNotice day={day} />);
    expect(document.body.textContent?.includes("ahí lo verás después")).toBe(imported.length === 0);
  }
});

// @vitest-environment jsdom
import { act, type ReactNode } from "react";
import { createRoot } from "react-dom/client";
import { beforeEach, expect, test } from "vitest";
import { PrefsProvider } from "../../app/prefs";
import { SessionProvider } from "../../app/session";
import { ToastProvider } from "../../ui";
import DocumentEditorPage from "./document-editor";
import OrderEditorPage from "./order-editor";

Object.assign(globalThis, {
  IS_REACT_ACT_ENVIRONMENT: true,
  ResizeObserver: class {
    observe() {}
    disconnect() {}
  },
});
Object.assign(HTMLElement.prototype, { showPopover() {}, hidePopover() {}, scrollIntoView() {} });

const SUPPLIER = { uid: "s1", name: "Molino Sur", payment_terms_days: 30 };
const line = (description: string, ordered: number, received: number) => ({
  line_no: 1,
  product_uid: null,
  description,
  qty_milli: ordered,
  received_milli: received,
  unit_cost_minor: 100,
  taxable: true,
});
const ORDER = {
  uid: "o1",
  number: "OC-000001",
  supplier_uid: "s1",
  supplier_name: "Molino Sur",
  receipts: [{}],
  purchases: [{ uid: "c1" }],
  lines: [line("Harina", 10_000, 6000), line("Sal", 3000, 0)],
};

/** What each command answers, and the arguments of those that wrote. */
let answers: Record<string, (args: any) => unknown>;
let written: [string, any][];
window.webkit = {
  messageHandlers: {
    orvane: {
      async postMessage(text) {
        const { call, args } = JSON.parse(text);
        if (/^(save|issue|register)/.test(call)) written.push([call, args]);
        const answer = answers[call]?.(args) ?? null;
        return JSON.stringify(
          answer instanceof Error ? { refused: { code: "validacion", message: answer.message } } : { ok: answer },
        );
      },
    },
  },
};

let root = createRoot(document.body);
beforeEach(() => {
  act(() => root.unmount());
  root = createRoot(document.body);
  written = [];
  answers = {
    supplier: () => SUPPLIER,
    search_products: () => [],
    purchase_order: () => ORDER,
    purchase: () => ({ uid: "c1", number: "COM-000001", doc_kind: "Factura", doc_number: "7", total_minor: 4321 }),
  };
});

const settle = () => act(() => new Promise<void>(done => setTimeout(done, 150)));
async function open(address: string, page: ReactNode, rights: string[] = []) {
  location.hash = address;
  const session = { can: (right: string) => rights.includes(right) } as never;
  await act(async () =>
    root.render(
      <SessionProvider value={session}>
        <PrefsProvider initial={{} as never}>
          <ToastProvider>{page}</ToastProvider>
        </PrefsProvider>
      </SessionProvider>,
    ),
  );
  await settle();
}
async function click(words: string) {
  await act(async () => [...document.querySelectorAll("button")].find(button => button.textContent === words)!.click());
  await settle();
}
async function addFreeLine(text: string) {
  const picker = document.querySelector<HTMLInputElement>("[placeholder^='Agregar producto']")!;
  await act(async () => {
    picker.focus();
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value")!.set!.call(picker, text);
    picker.dispatchEvent(new Event("input", { bubbles: true }));
  });
  await settle();
  await act(async () => {
    picker.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", bubbles: true, cancelable: true }));
  });
}

test("an order whose issuing fails is issued by the next click, and not ordered twice", async () => {
  answers.save_purchase_order = () => ORDER;
  answers.issue_purchase_order = () => new Error("El disco está lleno");
  await open("#/compras/oc/nueva?proveedor=s1", <OrderEditorPage />);
  await addFreeLine("Flete");
  await click("Guardar y emitir");
  expect(document.body.textContent).toContain("El disco está lleno");
  answers.issue_purchase_order = () => ORDER;
  await click("Guardar y emitir");
  expect(written.map(([command, { uid }]) => [command, uid])).toEqual([
    ["save_purchase_order", null],
    ["issue_purchase_order", "o1"],
    ["save_purchase_order", "o1"],
    ["issue_purchase_order", "o1"],
  ]);
  expect(location.hash).toBe("#/compras/oc/o1");
});

test("an order's document proposes what arrived, and shows what was registered before", async () => {
  answers.register_purchase = () => ({ uid: "c2", number: "COM-000002" });
  await open("#/compras/doc/nueva?oc=o1", <DocumentEditorPage />, ["compras.recibir"]);
  expect(document.body.textContent).toContain("Factura Nº 7 (COM-000001): $4.321");
  expect(document.body.textContent).not.toContain("Ingresar la mercadería a bodega");
  await click("Registrar documento");
  expect(written[0]![1].input).toMatchObject({
    order_uid: "o1",
    receive_stock: false,
    due_date: null,
    lines: [{ description: "Harina", qty_milli: 6000 }],
  });
});

test("whoever may not receive goods registers the document without them", async () => {
  answers.register_purchase = () => ({ uid: "c2", number: "COM-000002" });
  for (const rights of [["compras.recibir"], []]) {
    await open("#/compras/doc/nueva?proveedor=s1", <DocumentEditorPage key={rights.length} />, rights);
    await addFreeLine("Harina");
    await click("Registrar documento");
  }
  expect(written.map(([, { input }]) => input.receive_stock)).toEqual([true, false]);
});

// @vitest-environment jsdom

import { House } from "lucide-react";
import { act, useState } from "react";
import { beforeEach, expect, test, vi } from "vitest";
import Products from "../areas/catalog/products";
import { Register } from "../areas/expenses/register";
import Recurring from "../areas/money/recurring";
import Promotions from "../areas/promotions/list";
import Shipments from "../areas/shipments/list";
import { todayIso } from "../base";
import type { Right, SessionInfo } from "../base/api";
import { AreasProvider } from "../core/area";
import { BackendError, type Command, call, type Handlers } from "../core/backend";
import { fakeBackend } from "../core/fake";
import { linkPath } from "../core/paths";
import { Link, navigate } from "../core/router";
import { useSession } from "../core/session";
import { anyUnsaved, useUnsaved } from "../core/unsaved";
import { EditorPage } from "../ui";
import { click, draw, field, labelled, press, type as typeInto } from "../ui/testing";
import { StartFlow } from "./start";

const company = (uid: string) => ({ uid, name: `Negocio ${uid}`, profile: "negocio" as const, created_at: "" });
const rosa = { uid: "r", username: "rosa", display_name: "Rosa", roles: ["dueno"], permissions: [] };
const session = (uid: string, user: SessionInfo["user"]): SessionInfo => ({
  company: company(uid),
  cipher_version: "4",
  customers: 0,
  audit: { entries: 1, ok: true, broken_at: null },
  login_required: !user,
  user,
  login_users: [
    ["ana", "Ana"],
    ["rosa", "Rosa"],
  ],
  lock_minutes: user ? 15 : 0,
});

let fake: ReturnType<typeof fakeBackend>;
let answers: Partial<Handlers>;

beforeEach(async () => {
  vi.useFakeTimers();

  answers = {
    app_info: () => ({ version: "1", data_dir: "", backups_dir: "", companies: [company("a"), company("b")] }),
    open_company: ({ uid }) => session(uid, null),
    login: () => session("a", rosa),
  };
  fake = fakeBackend(answers);
});

const start = () => draw(<StartFlow />);
const type = (selector: string, text: string) => typeInto(document.querySelector(selector)!, text);
const frame = () => document.querySelector<HTMLElement>(".frame");

test("the idle lock covers the page before it signs out, and only a password uncovers it", async () => {
  await start();
  await type("[type=password]", "secreta");
  await click("Entrar");
  const before = frame()!;
  expect(before.style.display).toBe("");
  const worked = before.querySelector<HTMLElement>(".top-search")!;
  worked.focus();

  let covered;
  answers.logout = () => {
    covered = before.style.display === "none";
    throw new BackendError("base_de_datos", "no se pudo");
  };
  await act(async () => {
    vi.advanceTimersByTime(15 * 60_000);
  });
  expect(covered).toBe(true);
  expect(before.style.display).toBe("none"); // although signing out failed
  expect(document.body.textContent).toContain("La pantalla se bloqueó por inactividad.");
  expect(document.querySelector<HTMLSelectElement>(".lock-screen .field:nth-child(2) select")!.value).toBe("rosa");

  await type("[type=password]", "secreta");
  await click("Entrar");
  expect(frame()).toBe(before); // with all that was typed in it
  expect(before.style.display).toBe("");
  await act(async () => void vi.advanceTimersByTime(1));
  expect(document.activeElement).toBe(worked);
});

test("an owner who forgot his password chooses a new one with the recovery key, also on a locked screen", async () => {
  await start();
  await type("[type=password]", "secreta");
  await click("Entrar");
  await act(async () => void vi.advanceTimersByTime(15 * 60_000));
  await click("Soy el dueño o administrador");
  const [key, password, again] = document.querySelectorAll<HTMLInputElement>(".lock-screen input");
  await typeInto(key!, "abcd-efgh");
  await typeInto(password!, "perro verde");
  await typeInto(again!, "perro verde");
  answers.recover_password = args => {
    expect(args).toEqual({ username: "rosa", recovery: "abcd-efgh", password: "perro verde" });
    return session("a", rosa);
  };
  await click("Guardar y entrar");
  expect(document.querySelector(".lock-screen")).toBeNull();
  expect(frame()!.style.display).toBe("");
});

test("who signs in after another user begins at home, and has no link to what is closed to him", async () => {
  answers.open_company = ({ uid }) => session(uid, rosa);
  answers.logout = () => session("a", null);
  answers.login = () => session("a", { ...rosa, uid: "ana" });
  const Home = () => <Link to={linkPath("/ventas/7?x=1")}>VEN-7</Link>;
  const sales = { id: "vender", label: "Vender", icon: House, path: "/ventas", right: "ventas.ver" } as const;
  location.hash = "/ventas";
  await draw(
    <AreasProvider value={[{ menu: [sales], pages: { "/inicio": Home } }]}>
      <StartFlow />
    </AreasProvider>,
  );
  await act(async () => void vi.advanceTimersByTime(15 * 60_000));
  await type("[type=password]", "secreta");
  await click("Entrar");
  expect(document.querySelector(".frame-page")!.textContent).toBe("VEN-7");
  expect(document.querySelector(".frame-page a")).toBeNull();
});

test("a sale that is typed is kept behind the lock, and only given up after a question", async () => {
  answers.open_company = ({ uid }) => session(uid, rosa);
  answers.logout = () => session("a", null);
  answers.session_info = () => session("a", null);
  let refresh!: () => Promise<void>;
  const Sale = () => {
    useUnsaved(true);
    ({ refresh } = useSession());
    return <input aria-label="Detalle" />;
  };
  location.hash = "/ventas/nueva";
  await draw(
    <AreasProvider value={[{ pages: { "/ventas/nueva": Sale, "/inicio": () => <>Inicio</> } }]}>
      <StartFlow />
    </AreasProvider>,
  );
  await act(async () => void vi.advanceTimersByTime(15 * 60_000));
  await act(() => refresh()); // as a long restore does at its end
  expect(field("Detalle")).not.toBeNull();
  expect(anyUnsaved()).toBe(true); // so the window asks before it closes

  const asked = () => document.body.textContent!.includes("Lo que Rosa dejó sin guardar se perderá.");
  const choose = (place: number, value: string) =>
    act(async () => {
      const select = document.querySelectorAll<HTMLSelectElement>(".lock-screen select")[place]!;
      select.value = value;
      select.dispatchEvent(new Event("change", { bubbles: true }));
    });
  await choose(0, "b");
  expect(asked()).toBe(true);
  await click("Cancelar");
  answers.login = vi.fn(({ username }) => session("a", { ...rosa, uid: username }));
  await choose(1, "ana");
  await type("[type=password]", "secreta");
  await click("Entrar");
  expect(asked()).toBe(true);
  expect(answers.login).not.toHaveBeenCalled();
  await click("Cancelar");

  await choose(0, "b");
  await click("Salir sin guardar");
  expect([location.hash, frame()?.textContent]).toEqual(["#/inicio", expect.stringContaining("Negocio b")]);
});

test("home and a new document start afresh with a new day, but never under whoever types or is asked", async () => {
  answers.open_company = ({ uid }) => session(uid, rosa);
  answers.logout = () => session("a", null);
  let unsaved = false;
  let refuse!: (error: Error) => void;
  const save = () =>
    new Promise((_, reject) => {
      refuse = reject;
    });
  const Page = () => {
    const [day] = useState(todayIso);
    useUnsaved(() => unsaved);
    return (
      <>
        <EditorPage title={day.slice(8)} action="Guardar" onSave={save}>
          {null}
        </EditorPage>
        <input aria-label="Producto" />
      </>
    );
  };
  const day = () => Number(document.querySelector(".frame-page h1")!.textContent);
  const pass = (days: number) =>
    act(async () => {
      vi.setSystemTime(Date.now() + days * 86_400_000);
      vi.advanceTimersByTime(1000);
    });
  vi.setSystemTime(new Date(2026, 0, 1, 18));
  location.hash = "/inicio";
  await draw(
    <AreasProvider value={[{ pages: { "/inicio": Page, "/clientes": Page, "/ventas/nueva": Page } }]}>
      <StartFlow />
    </AreasProvider>,
  );
  await pass(1);
  expect(day()).toBe(2);
  await act(async () => navigate("/clientes"));
  await pass(1);
  expect(day()).toBe(2);
  await act(async () => navigate("/ventas/nueva"));

  const question = document.createElement("dialog");
  question.open = true;
  const uses = [
    [() => typeInto(field("Producto"), "tala"), () => typeInto(field("Producto"), "")],
    [() => (unsaved = true), () => (unsaved = false)],
    [() => document.body.append(question), () => question.remove()],
    [() => click("Guardar"), () => act(async () => refuse(new Error("No queda espacio en el disco")))],
  ] as const;
  for (const [begin, end] of uses) {
    const before = day();
    await begin();
    await pass(1);
    expect(day()).toBe(before);
    await end();
    await pass(0);
    expect(day()).toBe(before + 1);
  }

  await act(async () => void vi.advanceTimersByTime(15 * 60_000));
  await pass(1);
  expect(day()).toBe(7);
  await type("[type=password]", "secreta");
  await click("Entrar");
  expect(day()).toBe(8);
});

test("a business that doesn't open leaves the way to the others and to its recovery key", async () => {
  answers.launch_company = () => "b";
  answers.open_company = () => {
    throw new BackendError("almacen_claves", "Falta la clave");
  };
  await start();
  for (const text of [
    "No se pudo abrir Negocio b",
    "Falta la clave",
    "Abrir otro negocio",
    "Negocio a",
    "Crear un negocio nuevo",
  ]) {
    expect(document.body.textContent).toContain(text);
  }
  answers.recover_key = ({ uid, recovery }) => {
    expect([uid, recovery]).toEqual(["b", "ABCD-EFGH"]);
    answers.open_company = ({ uid }) => session(uid, rosa);
    return null;
  };
  await type("[aria-label='Clave de recuperación']", "ABCD-EFGH");
  await click("Recuperar mi negocio");
  expect(frame()?.textContent).toContain("Negocio b");
});

test("it starts with the business last open, and who was signed out elsewhere sees the sign-in page", async () => {
  fake.stored.lastCompany = "b";
  answers.open_company = ({ uid }) => session(uid, rosa);
  await start();
  expect(frame()?.textContent).toContain("Negocio b");

  answers.session_info = () => session("b", null);
  answers.warehouses = () => Promise.reject(new BackendError("inicio_sesion", "Inicia sesión"));
  await act(() => call("warehouses").catch(() => {}));
  expect(frame()!.style.display).toBe("none");
  expect(document.body.textContent).toContain("Inicia sesión para continuar.");
});

test.each<[Right, Command, unknown, object]>([
  ["dinero.registrar", "register_expense", Register, { "¿En qué gastaste?": "Bencina", Valor: "9000" }],
  ["dinero.registrar", "save_recurring", Recurring, { Descripción: "Arriendo", Monto: "9000" }],
  ["ventas.crear", "save_shipment", Shipments, { Nombre: "Ana" }],
  ["productos.editar", "save_promotion", Promotions, { Nombre: "Verano", Descuento: "10" }],
  ["productos.editar", "add_product", Products, { Nombre: "Clavo" }],
])("whose right %s was taken away finds what he typed, and why it is refused: %s", async (right, save, Page, typed) => {
  answers.open_company = ({ uid }) => session(uid, { ...rosa, permissions: [right] });
  answers.session_info = () => session("a", rosa);
  Object.assign(answers, { [save]: () => Promise.reject(new BackendError("sin_permiso", "Ya no puedes")) });
  answers.expense_categories = () => [{ id: 1, name: "Otros" }] as never;
  for (const list of ["recurring", "promotions", "list_expenses", "expense_sums", "shipments"] as const)
    answers[list] = () => [];
  answers.search_products = answers.product_categories = () => [];
  answers.count_shipments = answers.count_products = () => 0;
  location.hash = "/inicio?nuevo=1&nueva=1";
  await draw(
    <AreasProvider value={[{ pages: { "/inicio": Page as never } }]}>
      <StartFlow />
    </AreasProvider>,
  );
  if (save === "save_promotion") await click("Cliente preferencial");
  for (const [label, text] of Object.entries(typed)) await typeInto(labelled(label), text);
  await press("Enter", { ctrlKey: true });
  expect(document.querySelector("dialog .problem")?.textContent).toBe("Ya no puedes");
  expect(Object.keys(typed).map(label => labelled(label).value)).toEqual(Object.values(typed));
});

test("the audit log is proven after the start, and the page learns the outcome also of a damaged one", async () => {
  answers.open_company = ({ uid }) => ({ ...session(uid, rosa), audit: null });
  answers.verify_audit = vi.fn(() => Promise.reject(new BackendError("base_de_datos", "el archivo está dañado")));
  answers.session_info = () => ({ ...session("a", rosa), audit: { entries: 0, ok: false, broken_at: null } });
  const TopBarItem = () => `íntegra: ${useSession().session.audit?.ok}`;
  await draw(
    <AreasProvider value={[{ TopBarItem }]}>
      <StartFlow />
    </AreasProvider>,
  );
  expect(frame()?.textContent).toContain("íntegra: undefined");
  for (const _ of [1, 2]) await act(() => vi.advanceTimersByTimeAsync(1000));
  expect(frame()?.textContent).toContain("íntegra: false");
  expect(answers.verify_audit).toHaveBeenCalledOnce();
});

test("a frame that throws leaves the way to the other businesses", async () => {
  vi.spyOn(console, "error").mockImplementationOnce(() => {});
  answers.open_company = ({ uid }) => session(uid, rosa);
  const TopBarItem = () => {
    throw new Error("Algo se rompió");
  };
  await draw(
    <AreasProvider value={[{ TopBarItem }]}>
      <StartFlow />
    </AreasProvider>,
  );
  for (const text of ["Algo se rompió", "Reintentar", "Negocio b"]) expect(document.body.textContent).toContain(text);
});

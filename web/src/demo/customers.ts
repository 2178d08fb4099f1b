// Customers and suppliers as they are kept.
// What they bought, sold and owe is told by customer-card.ts and purchases.ts.
import type { CustomerSummary, NewCustomerInput, NewSupplierInput, SupplierSummary } from "../base/api";
import {
  byUid,
  change,
  finds,
  found,
  type Operations,
  refuse,
  required,
  sorted,
  stretchOf,
  text,
  texts,
} from "./operation";
import { readRut } from "./rut";
import { newUid, now, part } from "./state";

export const customers = part(() => ({ all: [] as CustomerSummary[] }));
export const suppliers = part(() => ({ all: [] as SupplierSummary[] }));

export const customerOf = (uid: string) => found(byUid(customers.all, uid), "ese cliente");
export const supplierOf = (uid: string) => found(byUid(suppliers.all, uid), "ese proveedor");

type Party = Pick<SupplierSummary, "uid" | "name" | "rut" | "email">;

export const searchParties = <T extends Party>(all: T[], query: string) =>
  sorted(all, one => one.name).filter(
    one => finds(query, one.name, one.email) || finds(query.replaceAll(".", ""), one.rut, one.rut?.replace("-", "")),
  );

function checkEmail(given: string | null | undefined, what = "El correo") {
  const email = text(given);
  return email && !email.includes("@") ? refuse(`${what} no tiene un formato válido.`, "correo") : email;
}

function partyFields(noun: string, others: Party[], input: NewSupplierInput) {
  const name = required(input.name, `El nombre del ${noun} es obligatorio.`, "nombre");
  const typed = text(input.rut);
  const rut = typed && (readRut(typed) ?? refuse("El RUT no es válido: revisa el dígito verificador.", "rut"));
  if (rut && others.some(one => one.rut === rut)) refuse(`Ya existe un ${noun} con ese RUT.`, "rut_duplicado");
  return {
    name,
    rut,
    email: checkEmail(input.email),
    phone: text(input.phone),
    payment_terms_days: input.payment_terms_days ?? 0,
  };
}

const CUSTOMER_TEXTS = [
  "trade_name",
  "business_activity",
  "address",
  "commune",
  "city",
  "region",
  "contact_name",
  "notes",
  "credit_conditions",
] as const;

function customerFields(input: NewCustomerInput, uid?: string) {
  const fields = {
    ...partyFields(
      "cliente",
      customers.all.filter(one => one.uid !== uid),
      input,
    ),
    ...texts(input, CUSTOMER_TEXTS),
    kind: input.kind === "empresa" ? "empresa" : "persona",
    invoice_email: checkEmail(input.invoice_email, "El correo para facturas"),
    credit_limit_minor: input.credit_limit_minor ?? null,
    credit_enabled: input.credit_enabled ?? false,
    preferred: input.preferred ?? false,
  };
  if (fields.payment_terms_days < 0 || fields.payment_terms_days > 365) refuse("Los días de crédito van de 0 a 365.");
  if ((fields.credit_limit_minor ?? 0) < 0) refuse("El cupo de crédito no puede ser negativo.");
  if ((fields.credit_conditions?.length ?? 0) > 2000)
    refuse("Las condiciones del crédito admiten hasta 2.000 caracteres.");
  return fields;
}

function supplierFields(input: NewSupplierInput, uid?: string) {
  const fields = partyFields(
    "proveedor",
    suppliers.all.filter(one => one.uid !== uid),
    input,
  );
  if (fields.payment_terms_days < 0 || fields.payment_terms_days > 365)
    refuse("El plazo de pago debe estar entre 0 y 365 días.", "plazo");
  return fields;
}

function add<Fields>(
  all: (Fields & { id: number; uid: string; created_at: string })[],
  prefix: string,
  fields: Fields,
) {
  all.push({ ...fields, id: all.length + 1, uid: newUid(prefix), created_at: now() });
  return all.at(-1)!;
}

export const partyOperations = {
  search_customers: ({ query, limit, stretch }) =>
    stretchOf(searchParties(customers.all, query), stretch).slice(0, limit ?? undefined),
  count_customers: ({ query }) => searchParties(customers.all, query).length,
  add_customer: change("cliente.crear", ({ input }) => add(customers.all, "cli", customerFields(input))),
  update_customer: change("cliente.editar", ({ uid, input }) =>
    Object.assign(customerOf(uid), customerFields(input, uid)),
  ),
  export_customer_folder: () =>
    refuse(
      "En la demostración no se crean carpetas. " +
        "En el programa instalado se crea una carpeta por cliente con sus documentos.",
      "demo",
    ),

  search_suppliers: ({ query, stretch }) => stretchOf(searchParties(suppliers.all, query), stretch),
  count_suppliers: ({ query }) => searchParties(suppliers.all, query).length,
  add_supplier: change("proveedor.crear", ({ input }) => add(suppliers.all, "prv", supplierFields(input))),
  update_supplier: change("proveedor.editar", ({ uid, input }) =>
    Object.assign(supplierOf(uid), supplierFields(input, uid)),
  ),
} satisfies Operations;

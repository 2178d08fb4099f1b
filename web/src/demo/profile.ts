// The business's own data; the first VAT rate may also change what its prices mean.
import { netFromGross } from "../base";
import { business, vatRate } from "./business";
import { change, type Operations, refuse, required, text, within } from "./operation";
import { takePacksWithVat } from "./promotions";
import { readRut } from "./rut";
import { followVatRate, pricesWithoutVat } from "./sales";
import { stock } from "./stock";

/** What was noted while there was no VAT is what the customer pays. */
function takePricesWithVat() {
  for (const product of stock.products) {
    if (!product.taxable || product.price_minor <= 0 || product.gross_price_minor !== null) continue;
    product.gross_price_minor = product.price_minor;
    product.price_minor = netFromGross(product.price_minor, vatRate());
  }
  takePacksWithVat(vatRate());
}

export const profileOperations = {
  prices_without_vat: pricesWithoutVat,
  update_business: change("negocio.editar", ({ patch }) => {
    const before = vatRate();
    if (typeof patch.name === "string") required(patch.name, "El nombre del negocio no puede quedar vacío.", "nombre");
    if (text(patch.rut) && !readRut(patch.rut!)) refuse("El RUT del negocio no es válido.", "rut");
    if (!within(patch.tax_rate_user_ppm, 0, 999_999)) refuse("La tasa debe estar entre 0 % y 100 %.");
    for (const [key, value] of Object.entries(patch))
      if (value !== null && value !== undefined)
        Object.assign(business.profile, { [key]: typeof value === "string" ? text(value) : value });
    business.profile.tax_rate_user_ppm ||= null; // a rate of 0 is none
    if (vatRate() !== null && vatRate() !== before) {
      const notedWithVat = before === null && !!patch.prices_with_vat;
      if (notedWithVat) takePricesWithVat();
      followVatRate(notedWithVat);
    }
    return business.profile;
  }),
} satisfies Operations;

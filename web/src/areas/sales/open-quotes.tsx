import { Redirect } from "../../core/router";

/** Quotes have no list of their own address: they are a tab of the sales. */
export default function OpenQuotes() {
  return <Redirect to="/ventas?tab=cotizaciones" />;
}

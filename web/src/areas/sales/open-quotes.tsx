import { useEffect } from "react";
import { navigate } from "../../core/router";

/** Quotes have no list of their own address: they are a tab of the sales. */
export default function OpenQuotes() {
  useEffect(() => navigate("/ventas?tab=cotizaciones", true), []);
  return null;
}

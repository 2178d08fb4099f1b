import { useConfirmation } from "../../ui";

/** For an exchange rate that lies far from the last one: its comma may be in the wrong place. */
export const useLikelyRate = () =>
  useConfirmation({
    title: "¿Está bien el tipo de cambio?",
    action: "Sí, usar ese",
    hint: "Una coma mal puesta cambia el costo de todo lo que compras con él.",
    declined: "Corrige el tipo de cambio.",
  });

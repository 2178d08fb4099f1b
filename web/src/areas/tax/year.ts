import { addMonths, currentMonth } from "../../base";

/** The one that the yearly form opens with: until April one is still busy with the year before. */
export const usualYear = () => Number(addMonths(currentMonth(), -4).slice(0, 4));

import { on } from "../state";
import { log } from "../users";
import { daysAgo } from "./draw";
import { seedPayroll } from "./payroll";
import {
  OPENED_DAYS_AGO,
  seedAccounts,
  seedPromotions,
  seedPurchases,
  seedSales,
  seedShelves,
  seedShipments,
  seedShowroom,
  seedStockHistory,
} from "./shop";
import { seedExpenses, seedImports, seedStatement } from "./spending";
import { seedTaxes } from "./taxes";

/** Gives the invented business its life. The steps draw from one source, so their order is part of the data. */
export function seed() {
  on(daysAgo(OPENED_DAYS_AGO), () => log("empresa.crear"));
  seedShelves();
  seedAccounts();
  seedSales();
  seedPurchases();
  seedStockHistory();
  seedExpenses();
  seedImports();
  seedPromotions();
  seedShipments();
  seedShowroom();
  seedPayroll();
  seedTaxes();
  seedStatement();
}

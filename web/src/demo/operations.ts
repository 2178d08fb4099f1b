import type { Handlers } from "../core/backend";
import { accountingOperations } from "./accounting/journal";
import { bankOperations } from "./bank";
import { businessOperations } from "./business";
import { catalogOperations } from "./catalog";
import { customerCardOperations } from "./customer-card";
import { partyOperations } from "./customers";
import { documentOperations } from "./documents";
import { expenseOperations } from "./expenses";
import { f22Operations } from "./f22";
import { f29Operations } from "./f29";
import { importOperations } from "./imports";
import { inventoryOperations } from "./inventory";
import { lreOperations } from "./lre";
import { moneyOperations } from "./money";
import { moneyAheadOperations } from "./money-ahead";
import { payslipOperations } from "./payslips";
import { previredOperations } from "./previred";
import { promotionOperations } from "./promotions";
import { purchaseOperations } from "./purchases";
import { alertOperations } from "./reports/alerts";
import { reportOperations } from "./reports/catalogue";
import { dashboard } from "./reports/dashboard";
import { insightOperations } from "./reports/insights";
import { saleOperations } from "./sales";
import { searchOperations } from "./search";
import { securityOperations } from "./security";
import { shipmentOperations } from "./shipments";
import { supplierCardOperations } from "./supplier-card";
import { workerOperations } from "./workers";

/** The compiler holds this to the whole command table. */
export const operations = {
  ...securityOperations,
  ...businessOperations,
  ...documentOperations,
  ...catalogOperations,
  ...partyOperations,
  ...customerCardOperations,
  ...supplierCardOperations,
  ...searchOperations,
  ...inventoryOperations,
  ...moneyOperations,
  ...purchaseOperations,
  ...saleOperations,
  ...promotionOperations,
  ...shipmentOperations,
  ...expenseOperations,
  ...importOperations,
  ...moneyAheadOperations,
  ...bankOperations,
  ...workerOperations,
  ...payslipOperations,
  ...previredOperations,
  ...lreOperations,
  ...f29Operations,
  ...f22Operations,
  ...accountingOperations,
  ...reportOperations,
  ...insightOperations,
  ...alertOperations,
  dashboard,
} satisfies Handlers;

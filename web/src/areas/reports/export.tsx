import { Download, FileSpreadsheet } from "lucide-react";
import type { ReportResult } from "../../base/api";
import { backend, call } from "../../core/backend";
import { Button, useAction, useToast } from "../../ui";
import { buildReportCsv, reportFileName } from "./csv";

const FORMATS = {
  csv: { name: "CSV", build: async (report: ReportResult) => buildReportCsv(report) },
  xlsx: {
    name: "Excel",
    async build(report: ReportResult) {
      const business = await call("business").catch(() => null);
      const { buildReportXlsx } = await import("./workbook");
      return buildReportXlsx(report, business?.legal_name ?? business?.name ?? "");
    },
  },
};

const base64 = (file: Blob) =>
  new Promise<string>((done, failed) => {
    const reader = new FileReader();
    reader.onload = () => done(String(reader.result).replace(/^[^,]*,/, ""));
    reader.onerror = () => failed(reader.error);
    reader.readAsDataURL(file);
  });

interface ExportProps {
  report: ReportResult;
  /** The same report with the rows that the screen left out. */
  readWhole(): Promise<ReportResult>;
  disabled: boolean;
}

export function ExportButtons({ report, readWhole, disabled }: ExportProps) {
  const toast = useToast();
  const save = useAction(
    async (extension: keyof typeof FORMATS) => {
      const { name, build } = FORMATS[extension];
      const path = await backend.choosePlace({
        to: "save",
        title: "Guardar el reporte",
        name: reportFileName(report, extension),
        filters: [{ name, extensions: [extension] }],
      });
      if (!path) return;
      const whole = report.rows_left_out > 0 ? await readWhole() : report;
      await call("save_report_file", { reportId: report.id, path, bytes: await base64(await build(whole)) });
      toast("success", `Reporte exportado a ${name}.`);
    },
    { errorAsToast: true },
  );
  return (
    <>
      <Button variant="secondary" icon={Download} disabled={disabled || save.busy} onClick={() => save.run("csv")}>
        CSV
      </Button>
      <Button icon={FileSpreadsheet} disabled={disabled || save.busy} onClick={() => save.run("xlsx")}>
        Exportar a Excel
      </Button>
    </>
  );
}

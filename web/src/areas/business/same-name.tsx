import { formatMoment, joined, normalizeText, PROFILE_LABELS } from "../../base";
import type { CompanyRef } from "../../base/api";
import { BackendError, call } from "../../core/backend";
import { useConfirmation } from "../../ui";

const isTwin = (one: Pick<CompanyRef, "uid" | "name">) => (other: CompanyRef) =>
  other.uid !== one.uid && normalizeText(other.name) === normalizeText(one.name);

/** What tells a business from another one of its name: when it was created or restored. */
export const sinceIfTwin = (company: CompanyRef, companies: CompanyRef[]) =>
  companies.some(isTwin(company)) && `desde el ${formatMoment(company.created_at)}`;

export const aboutCompany = (company: CompanyRef, companies: CompanyRef[]) =>
  joined(" · ", `Perfil ${PROFILE_LABELS[company.profile]}`, sinceIfTwin(company, companies));

/** Whoever works in one of two businesses with the same name soon takes it for the other. */
export function useNameQuestion() {
  const { run, dialog } = useConfirmation({
    title: "¿Dos negocios con el mismo nombre?",
    action: "Usar el mismo nombre",
    hint:
      "Si este reemplaza al otro, abre primero el otro y cámbiale el nombre en «Mi negocio», por ejemplo agregando " +
      "«(anterior)»: así nadie sigue trabajando en él.",
    declined: "Elige otro nombre del negocio.",
  });
  const ask = (name: string, uid = "") =>
    run(async confirmed => {
      if (!confirmed && (await call("app_info")).companies.some(isTwin({ uid, name })))
        throw new BackendError("por_confirmar", `Ya tienes otro negocio que se llama «${name.trim()}».`);
    });
  return { ask, dialog };
}

import { formatMoney } from "../../base";
import type { LinkedDoc, PaidBeyond } from "../../base/api";
import { recordPath } from "../../core/paths";
import { Link } from "../../core/router";
import { Notice } from "../../ui";

interface VoidedNoticeProps {
  title: string;
  void_reason: string | null;
  /** What was registered anew in its place. */
  replaced_by: LinkedDoc[];
  beyond?: PaidBeyond;
}

export const VoidedNotice = ({ title, void_reason, replaced_by, beyond }: VoidedNoticeProps) => (
  <Notice tone="warning" title={title}>
    {void_reason}
    {replaced_by.map(({ number, kind, uid }) => (
      <div key={number}>
        En su lugar está <Link to={recordPath(kind, uid)!}>{number}</Link>.
      </div>
    ))}
    {replaced_by.length === 0 && beyond && beyond.left_minor < 0 && (
      <div>
        Sus pagos se anularon, y siguen anotados {formatMoney(-beyond.left_minor)} que volvieron de ellos o pagaron otro
        documento. Si lo registras de nuevo, se toman en cuenta; si no, anula también eso en Dinero → Cuentas.
      </div>
    )}
  </Notice>
);

import type { LinkedDoc } from "../../base/api";
import { recordPath } from "../../core/paths";
import { Link } from "../../core/router";
import { Notice } from "../../ui";

interface VoidedNoticeProps {
  title: string;
  void_reason: string | null;
  /** What was registered anew in its place. */
  replaced_by: LinkedDoc[];
}

export const VoidedNotice = ({ title, void_reason, replaced_by }: VoidedNoticeProps) => (
  <Notice tone="warning" title={title}>
    {void_reason}
    {replaced_by.map(({ number, kind, uid }) => (
      <div key={number}>
        En su lugar está <Link to={recordPath(kind, uid)!}>{number}</Link>.
      </div>
    ))}
  </Notice>
);

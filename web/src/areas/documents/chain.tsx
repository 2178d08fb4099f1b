import { ChevronRight } from "lucide-react";
import { Fragment } from "react";
import { recordPath } from "../../core/paths";
import { navigate } from "../../core/router";
import { Button } from "../../ui";
import "./documents.css";

interface ChainEntry {
  kind: string;
  uid: string | null;
  number: string;
  label: string;
}

/** The documents that led from one to the other: quote, sale, order, purchase. */
export function DocumentChain({ entries, current }: { entries: readonly ChainEntry[]; current: string }) {
  return (
    <nav className="document-chain" aria-label="Cadena documental">
      {entries.map(({ kind, uid, number, label }, index) => {
        const here = number === current;
        const page = recordPath(kind, uid);
        return (
          <Fragment key={number}>
            {index > 0 && <ChevronRight size={14} className="faint" aria-hidden />}
            <Button
              variant="ghost"
              size="sm"
              className="mono"
              title={label}
              aria-current={here ? "page" : undefined}
              disabled={here || !page}
              onClick={() => navigate(page!)}
            >
              {number}
            </Button>
          </Fragment>
        );
      })}
    </nav>
  );
}

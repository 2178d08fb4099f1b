import { Check } from "lucide-react";
import { formatDayMonth, localIso } from "../../base";
import type { ImportDetail, ImportStage } from "../../base/api";
import { ROAD, SET_BY_HAND, STAGES } from "./terms";

function centre(step: HTMLElement | null) {
  const road = step?.parentElement;
  if (road) road.scrollLeft = step.offsetLeft - (road.clientWidth - step.offsetWidth) / 2;
}

/** The road of an import, with the day on which it reached each stage. */
export function Stepper({ folder, onPick }: { folder: ImportDetail; onPick?(stage: ImportStage): void }) {
  const current = ROAD.indexOf(folder.stage);
  const reached = new Map(
    folder.stage_history.map(change => [change.to_stage, formatDayMonth(localIso(new Date(change.changed_at)))]),
  );
  return (
    <ol className="card stepper" aria-label="Etapas">
      {ROAD.map((stage, place) => {
        const here = place === current;
        const step = (
          <>
            <span className="step-mark">{place < current ? <Check size={14} aria-hidden /> : place + 1}</span>
            {STAGES[stage].label}
            <small className="muted">{reached.get(stage) ?? (here && "Ahora")}</small>
          </>
        );
        return (
          <li
            key={stage}
            ref={here ? centre : undefined}
            title={STAGES[stage].description}
            aria-current={here ? "step" : undefined}
            className={place < current ? "passed" : undefined}
          >
            {onPick && !here && SET_BY_HAND.includes(stage) ? (
              <button type="button" onClick={() => onPick(stage)}>
                {step}
              </button>
            ) : (
              <div>{step}</div>
            )}
          </li>
        );
      })}
    </ol>
  );
}

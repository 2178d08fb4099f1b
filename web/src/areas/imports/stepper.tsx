import { Check } from "lucide-react";
import { formatDayMonth, localIso } from "../../base";
import type { ImportDetail, ImportStage } from "../../base/api";
import { ROAD, reachedStages, STAGES } from "./terms";

function centre(step: HTMLElement | null) {
  const road = step?.parentElement;
  if (!road) return;
  const resized = new ResizeObserver(() => {
    road.scrollLeft = step.offsetLeft - (road.clientWidth - step.offsetWidth) / 2;
  });
  resized.observe(road);
  return () => resized.disconnect();
}

interface StepperProps {
  folder: ImportDetail;
  /** What a click on the stage does, if anything. */
  pick(stage: ImportStage): (() => void) | undefined;
}

/** The road of an import, with the day on which it reached each stage. One that it left out is not ticked. */
export function Stepper({ folder, pick }: StepperProps) {
  const reached = reachedStages(folder);
  return (
    <ol className="card stepper" aria-label="Etapas">
      {ROAD.map((stage, place) => {
        const here = stage === folder.stage;
        const since = reached.get(stage);
        const passed = !here && !!since;
        const onPick = here ? undefined : pick(stage);
        const step = (
          <>
            <span className="step-mark">{passed ? <Check size={14} aria-hidden /> : place + 1}</span>
            {STAGES[stage].label}
            <small className="muted">{since ? formatDayMonth(localIso(new Date(since))) : here && "Ahora"}</small>
          </>
        );
        return (
          <li
            key={stage}
            ref={here ? centre : undefined}
            title={STAGES[stage].description}
            aria-current={here ? "step" : undefined}
            className={passed ? "passed" : undefined}
          >
            {onPick ? (
              <button type="button" onClick={onPick}>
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

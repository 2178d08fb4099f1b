import "./ui/styles.css"; // first, so that what an area says of a block holds
import { createRoot } from "react-dom/client";
import { frameArea } from "./app/frame-area";
import { Guard } from "./app/guard";
import { StartFlow } from "./app/start";
import { areas } from "./areas";
import { AreasProvider } from "./core/area";
import { type Backend, SCREEN_FIRST_MS, setBackend } from "./core/backend";
import { desktop, inProgram } from "./core/desktop";
import { readAllPages } from "./core/on-demand";
import { loadPrefs, PrefsProvider } from "./core/prefs";
import { ToastProvider } from "./ui";
import { steadyHand } from "./ui/hand";
import { followTextZoom } from "./ui/text-zoom";
import "./app/app.css";

steadyHand();
followTextZoom();
const root = createRoot(document.getElementById("root")!);

/** Starts afresh on this back end. */
async function show(backend: Backend) {
  setBackend(backend);
  const prefs = await loadPrefs(); // first, or the page would flash in the wrong theme
  root.render(
    <PrefsProvider key={backend.kind} initial={prefs}>
      <AreasProvider value={[...areas, frameArea]}>
        <ToastProvider>
          <Guard title="ORVANE tuvo un problema">
            <StartFlow onExplore={backend === desktop ? () => explore(prefs) : undefined} />
          </Guard>
        </ToastProvider>
      </AreasProvider>
    </PrefsProvider>,
  );
}

async function explore(prefs?: object) {
  const { openDemo } = await import("./demo");
  await show(openDemo({ ...prefs }));
}

setTimeout(readAllPages, SCREEN_FIRST_MS);
// In an ordinary browser there is no program behind the page.
if (inProgram) show(desktop);
else explore();

import { createRoot } from "react-dom/client";
import { loadPrefs, PrefsProvider } from "./app/prefs";
import { StartFlow } from "./app/start";
import { ToastProvider } from "./ui";
import "./ui/styles.css";
import "./app/app.css";

// The preferences come first, or the page would flash in the wrong theme.
const prefs = await loadPrefs();
createRoot(document.getElementById("root")!).render(
  <PrefsProvider initial={prefs}>
    <ToastProvider>
      <StartFlow />
    </ToastProvider>
  </PrefsProvider>,
);

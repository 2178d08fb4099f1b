import { backend } from "../core/backend";
import { inProgram } from "../core/desktop";

/** Only loading the page anew leaves the demonstration, and the program's window has no key for that. */
function leaveDemo() {
  history.replaceState(null, "", location.pathname);
  location.reload();
}

/** On every page of the demonstration: what it is, and the way out. */
export const DemoStrip = () =>
  backend.kind === "demo" && (
    <p className="demo-strip no-print">
      Demostración con datos ficticios · nada de lo que hagas aquí se guarda
      {inProgram && (
        <button type="button" onClick={leaveDemo}>
          Salir de la demostración
        </button>
      )}
    </p>
  );

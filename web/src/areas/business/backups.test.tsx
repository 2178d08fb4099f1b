// @vitest-environment jsdom

import { Activity, act } from "react";
import { expect, test } from "vitest";
import type { BackupResult } from "../../base/api";
import { fakeBackend } from "../../core/fake";
import { type Session, SessionProvider } from "../../core/session";
import { click, draw, labelled, type } from "../../ui/testing";
import BackupsSection from "./backups";

test("what a backup lacks is still told to who unlocks the screen after it", async () => {
  let finish = (_: BackupResult) => {};
  fakeBackend({ create_backup: () => new Promise<BackupResult>(done => (finish = done)) as never });
  const session = { info: { backups_dir: "" }, can: () => true } as unknown as Session;
  const show = (mode: "visible" | "hidden") =>
    draw(
      <SessionProvider value={session}>
        <Activity mode={mode}>
          <BackupsSection />
        </Activity>
      </SessionProvider>,
    );
  await show("visible");
  for (const label of ["Contraseña del respaldo", "Repetir contraseña"]) await type(labelled(label), "caballo azul");
  await click("Crear respaldo");
  await show("hidden");
  const backup = { file_name: "a", size_bytes: 1, manifest: { counts: {} }, lost_documents: ["boleta.pdf"] };
  await act(async () => finish(backup as unknown as BackupResult));
  await show("visible");
  expect(document.querySelector("form .notice")?.textContent).toContain("boleta.pdf");
});

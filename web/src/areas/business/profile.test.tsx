// @vitest-environment jsdom

import { expect, test } from "vitest";
import type { AppInfo, BusinessProfile } from "../../base/api";
import { BackendError } from "../../core/backend";
import { fakeBackend } from "../../core/fake";
import { click, draw, labelled, settle, type } from "../../ui/testing";
import ProfileSection from "./profile";

test("what another window changed comes under what is typed, and the next click saves both", async () => {
  let stored = { name: "Olga", profile: "negocio", legal_name: null, phone: null } as BusinessProfile;
  const saved: unknown[] = [];
  const fake = fakeBackend({ business: () => stored });
  await draw(<ProfileSection />, ["config.editar"]);
  await type(labelled("Teléfono (opcional)"), "+56 9 1234 5678");

  stored = { ...stored, legal_name: "Olga Repuestos SpA" };
  fake.handlers.update_business = () => Promise.reject(new BackendError("cambiado", "Esto cambió en otra ventana"));
  await click("Guardar cambios");
  await settle(600); // the refusal comes once a double click is over
  expect(document.body.textContent).toContain("Esto cambió en otra ventana");

  fake.handlers.update_business = ({ patch }) => {
    saved.push(patch);
    return stored;
  };
  await click("Guardar cambios");
  expect(saved).toMatchObject([{ legal_name: "Olga Repuestos SpA", phone: "+56 9 1234 5678" }]);

  fake.handlers.app_info = () => ({ companies: [{ uid: "other", name: "Óptica Sur" }] }) as AppInfo;
  await type(labelled("Nombre del negocio"), "Optica sur");
  await click("Guardar cambios");
  expect(document.body.textContent).toContain("Ya tienes otro negocio que se llama «Optica sur».");
  expect(saved).toHaveLength(1);
  await click("Usar el mismo nombre");
  expect(saved[1]).toMatchObject({ name: "Optica sur" });
});

/** The web view's own file chooser. */
export function pickFile(accept: string) {
  const input = Object.assign(document.createElement("input"), { type: "file", accept, hidden: true });
  document.body.append(input);
  return new Promise<File | null>(resolve => {
    input.onchange = input.oncancel = () => resolve(input.files?.[0] ?? null);
    input.click();
  }).finally(() => input.remove());
}

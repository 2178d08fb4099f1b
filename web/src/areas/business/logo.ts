export const LOGO_TYPES = ["image/png", "image/jpeg", "image/webp"];
const MAX_BYTES = 15 * 1024 ** 2;
const MAX_TEXT = 400_000;

/** At most 600 × 300, never larger than it was. */
export function logoSize(width: number, height: number) {
  const scale = Math.min(1, 600 / width, 300 / height);
  return [width, height].map(side => Math.max(1, Math.round(side * scale))) as [number, number];
}

/** The picture as a data URL, small enough to stand in every document. */
export async function resizeLogo(file: Blob): Promise<string> {
  if (!LOGO_TYPES.includes(file.type)) throw new Error("Usa una imagen PNG, JPG o WebP.");
  if (file.size > MAX_BYTES) throw new Error("La imagen es demasiado grande (máximo 15 MB).");
  const picture = await createImageBitmap(file).catch(() => {
    throw new Error("No se pudo leer la imagen.");
  });

  const canvas = document.createElement("canvas");
  [canvas.width, canvas.height] = logoSize(picture.width, picture.height);
  const drawing = canvas.getContext("2d");
  if (!drawing) throw new Error("No se pudo procesar la imagen.");
  drawing.imageSmoothingQuality = "high";
  drawing.drawImage(picture, 0, 0, canvas.width, canvas.height);
  const png = canvas.toDataURL("image/png");
  if (png.length < MAX_TEXT) return png;

  // A photograph: JPEG knows no transparency, so white goes behind it.
  drawing.globalCompositeOperation = "destination-over";
  drawing.fillStyle = "#fff";
  drawing.fillRect(0, 0, canvas.width, canvas.height);
  return canvas.toDataURL("image/jpeg", 0.88);
}

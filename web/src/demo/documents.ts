import type { AttachmentRow, EntityRef, Right } from "../base/api";
import { RECORD_RIGHTS } from "../base/tables";
import {
  byUid,
  change,
  download,
  finds,
  found,
  fromBase64,
  type Operations,
  refuse,
  required,
  stretchOf,
  text,
} from "./operation";
import { newUid, now, part } from "./state";
import { can, me } from "./users";

type Attachment = AttachmentRow & { base64: string; archived: boolean };

const documents = part(() => ({ files: [] as Attachment[] }));

const rightTo = (entity: string) => RECORD_RIGHTS[entity] as Right | undefined;

/** What the user may see: a document that belongs to records, only with one of them. */
export const liveFiles = () =>
  documents.files.filter(
    ({ archived, links }) => !archived && (!links.length || links.some(link => can(rightTo(link.split(":")[0]!)!))),
  );
export const linkText = ({ entity, uid }: EntityRef) => `${entity}:${uid}`;

const fileOf = (uid: string) => found(byUid(liveFiles(), uid), "ese documento");
const foundFiles = (query: string) => liveFiles().filter(file => finds(query, file.file_name, file.description));
const rowOf = ({ base64: _, archived: __, ...row }: Attachment): AttachmentRow => row;

export function keepFile(given: Omit<Attachment, "id" | "uid" | "created_by" | "created_at" | "archived">) {
  const file = {
    ...given,
    id: documents.files.length + 1,
    uid: newUid("doc"),
    created_by: me().display_name,
    created_at: now(),
    archived: false,
  };
  documents.files.push(file);
  return rowOf(file);
}

const base64Of = (file: File) =>
  new Promise<string>((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result).split(",")[1] ?? "");
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });

/** Empty where the browser offers no digest. */
async function sha256Of(file: File) {
  const digest = (await crypto.subtle?.digest("SHA-256", await file.arrayBuffer())) ?? new ArrayBuffer(0);
  return Array.from(new Uint8Array(digest), byte => byte.toString(16).padStart(2, "0")).join("");
}

export const documentOperations = {
  list_attachments({ query, link, stretch }) {
    if (link) me(rightTo(link.entity));
    const files = link ? liveFiles().filter(file => file.links.includes(linkText(link))) : foundFiles(query);
    return stretchOf(files.map(rowOf).reverse(), stretch);
  },
  count_attachments: ({ query }) => foundFiles(query).length,
  attachment: ({ uid }) => rowOf(fileOf(uid)),
  add_attachment: change("documento.adjuntar", async ({ path, description, link }) => {
    const file = path.file ?? refuse("Elige un archivo.", "archivo");
    if (file.size > 50 * 1024 ** 2) refuse("El archivo supera el máximo de 50 MB.", "documento");
    return keepFile({
      file_name: file.name,
      mime_type: file.type || "application/octet-stream",
      size_bytes: file.size,
      description: text(description),
      links: link ? [linkText(link)] : [],
      base64: await base64Of(file),
      sha256: await sha256Of(file),
    });
  }),
  export_attachment({ uid }) {
    const { base64, mime_type, file_name } = fileOf(uid);
    return download(fromBase64(base64), mime_type, file_name);
  },
  attachment_preview({ uid }) {
    const { base64, mime_type } = fileOf(uid);
    return mime_type.startsWith("image/") ? `data:${mime_type};base64,${base64}` : null;
  },
  archive_attachment: change("documento.quitar", ({ uid, reason }) => {
    required(reason, "Escribe por qué quitas el documento: queda en la auditoría.");
    fileOf(uid).archived = true;
    return null;
  }),
} satisfies Operations;

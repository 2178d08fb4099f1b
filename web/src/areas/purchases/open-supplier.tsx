import { useEffect } from "react";
import { navigate } from "../../core/router";

/** The address of the suppliers, or of one, who is shown over the list. */
export default function OpenSupplier({ uid }: { uid?: string }) {
  useEffect(() => navigate(`/compras?tab=proveedores${uid ? `&ver=${uid}` : ""}`, true), [uid]);
  return null;
}

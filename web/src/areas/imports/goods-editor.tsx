import { useRef, useState } from "react";
import type { ProductSummary } from "../../base/api";
import { type LineColumn, LineEditor, type LineEditorHandle, Modal, writes } from "../../ui";
import { hasCode, ProductPicker } from "../catalog/product-picker";

interface Goods {
  key: number;
  product_uid: string | null;
  description: string;
  qty_milli: number;
}

interface GoodsEditorProps<Line> {
  columns: readonly (LineColumn<Line> | false)[];
  lines: Line[];
  onChange(lines: Line[]): void;
  newLine(product: ProductSummary | null, text: string): Line;
}

/** For a line that was written before its product existed: it keeps its quantity and price. */
export function ProductChoice({ text, onPick }: { text: string; onPick(product: ProductSummary): void }) {
  const [open, setOpen] = useState(false);
  const pick = (product: ProductSummary) => {
    setOpen(false);
    onPick(product);
  };
  return (
    <>
      <button type="button" className="comex-link" onClick={writes(() => setOpen(true))}>
        Elegir producto
      </button>
      {open && (
        <Modal title={`Producto de “${text}”`} onClose={() => setOpen(false)}>
          <ProductPicker onlyProducts autoFocus placeholder="Escribe nombre o código" onPick={pick} />
        </Modal>
      )}
    </>
  );
}

/** The goods that are bought or sold abroad: products of the catalogue, or lines of their own. */
export function GoodsEditor<Line extends Goods>({ newLine, ...props }: GoodsEditorProps<Line>) {
  const editor = useRef<LineEditorHandle>(null);
  const picker = useRef<HTMLInputElement>(null);
  function add(product: ProductSummary | null, text: string) {
    const read = product && hasCode(product, text);
    const there = read && props.lines.find(line => line.product_uid === product.uid);
    const line = there ? { ...there, qty_milli: there.qty_milli + 1000 } : newLine(product, text);
    props.onChange(there ? props.lines.map(old => (old === there ? line : old)) : [...props.lines, line]);
    editor.current?.focus(line.key, "qty_milli");
  }
  return (
    <LineEditor {...props} ref={editor} label="Productos" lineName={line => line.description} adder={picker}>
      <ProductPicker ref={picker} onPick={add} />
    </LineEditor>
  );
}

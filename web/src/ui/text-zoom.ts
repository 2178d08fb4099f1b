/**
 * Keeps `--text-zoom` on the page: how much too large a font-size in `cqi` comes out. Where the desktop enlarges its
 * text, the window enlarges such sizes twice. Called once for the page.
 */
export function followTextZoom() {
  const measure = () => {
    const box = document.createElement("div");
    box.style.cssText = "position: absolute; container-type: inline-size; width: 1000px";
    const text = box.appendChild(document.createElement("div"));
    text.style.fontSize = "10cqi";
    document.body.append(box);
    const zoom = parseFloat(getComputedStyle(text).fontSize) / 100;
    box.remove();
    document.documentElement.style.setProperty("--text-zoom", String(zoom || 1));
  };
  measure();
  addEventListener("resize", measure);
}

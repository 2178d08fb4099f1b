// @vitest-environment jsdom

import { expect, test } from "vitest";
import { type Limit, SearchList } from ".";
import { draw } from "./testing";

test.each<[number, string, Limit, string | undefined]>([
  [999, "", { newest: 1000 }, undefined],
  [1000, "", { newest: 1000 }, "Solo se muestran los 1.000 registros más recientes. Busca para encontrar los demás."],
  [300, "sur", { first: 300 }, "Solo se muestran los primeros 300 resultados. Afina la búsqueda para ver los demás."],
])("a list of %i found by '%s' tells whether it reached %o", async (length, text, limit, told) => {
  await draw(
    <SearchList
      search={{ text, setText() {}, rows: Array.from({ length }, (_, index) => index) }}
      limit={limit}
      label="Números"
      columns={[{ key: "number", header: "Número", render: row => row }]}
      rowKey={row => row}
    />,
  );
  expect(document.querySelector("p")?.textContent).toBe(told);
});

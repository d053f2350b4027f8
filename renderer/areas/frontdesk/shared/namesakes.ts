interface Person {
  /** The same for all rows of one person. */
  id: string;
  name: string;
  /** What tells them from others of that name. */
  number: string;
}

const spoken = (name: string) => name.trim().toLowerCase().replace(/\s+/g, ' ');

/** The number to show beside a name: only where two people of one list are called alike, else nothing. */
export function numbersOfNamesakes<Row>(
  rows: readonly Row[],
  personOf: (row: Row) => Person,
): (row: Row) => string {
  const bearers = new Map<string, Set<string>>();
  for (const { id, name } of rows.map(personOf)) {
    const known = bearers.get(spoken(name)) ?? new Set();
    bearers.set(spoken(name), known.add(id));
  }
  return row => {
    const { name, number } = personOf(row);
    return (bearers.get(spoken(name))?.size ?? 0) > 1 ? number : '';
  };
}

/** One segment of an address. A missing one is refused, or the call would reach the whole collection instead of one record. */
function segment(value: unknown, address: string): string {
  const text = value === undefined || value === null ? '' : String(value);
  if (text.trim() === '') throw new Error(`An identifier is missing in the address ${address}`);
  // Encoding leaves dots alone, and addresses are shortened at "." and ".." before they are sent.
  if (/^\.{1,2}$/.test(text)) throw new Error(`"${text}" is no identifier for the address ${address}`);
  return encodeURIComponent(text);
}

/** Builds a server path, encoding every inserted value: path`/patients/${id}/notes?kind=${kind}`. */
export function path(parts: TemplateStringsArray, ...values: (string | number | boolean)[]): string {
  let result = parts[0]!;
  for (const [index, value] of values.entries()) {
    result += result.includes('?') ? encodeURIComponent(value ?? '') : segment(value, parts.join('…'));
    result += parts[index + 1];
  }
  return result;
}

/** The address of a table of routes, its ":id" and further places filled in their order. */
export function fillPath(route: string, ...values: readonly (string | number)[]): string {
  let at = 0;
  return route.replace(/:\w+/g, () => segment(values[at++], route));
}

/** The query string of a record, with its "?", leaving out what is missing or empty; '' when nothing is left. */
export function queryOf(parameters: object): string {
  const query = new URLSearchParams();
  for (const [name, value] of Object.entries(parameters)) {
    if (value !== undefined && value !== null && value !== '') query.set(name, String(value));
  }
  const text = query.toString();
  return text && `?${text}`;
}

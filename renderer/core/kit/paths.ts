/**
 * Builds a server path, encoding every inserted value: path`/patients/${id}/notes?kind=${kind}`.
 * A missing identifier is refused, or the call would reach the whole collection instead of one record.
 */
export function path(parts: TemplateStringsArray, ...values: (string | number | boolean)[]): string {
  let result = parts[0]!;
  for (const [index, value] of values.entries()) {
    const text = value === undefined || value === null ? '' : String(value);
    const inQuery = result.includes('?');
    if (!inQuery && text.trim() === '') {
      throw new Error(`An identifier is missing in the address ${parts.join('…')}`);
    }
    // Encoding leaves dots alone, and addresses are shortened at "." and ".." before they are sent.
    if (!inQuery && /^\.{1,2}$/.test(text)) {
      throw new Error(`"${text}" is no identifier for the address ${parts.join('…')}`);
    }
    result += encodeURIComponent(text) + parts[index + 1];
  }
  return result;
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

/**
 * A spreadsheet runs what begins with one of these signs, and names and notes come from outside. A plain number
 * with its sign is harmless and stays one.
 */
const FORMULA = /^(?=\s*[=+\-@\t\r])(?!\s*[+-]?\d+([.,]\d+)*\s*$)/;

/** A text that a spreadsheet shows, whatever it begins with. */
export const plainCell = (text: string): string => text.replace(FORMULA, "'");

/** With the mark by which spreadsheets read the letters of names; other programs may stumble over it. */
export const forSpreadsheets = (csv: string): string => `\ufeff${csv}`;

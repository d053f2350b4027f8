import { asNumber, asText, type Fields, firstOf, isRecord } from './answers';

export interface BulkSum {
  /** How many were asked for; `undefined` when the answer doesn't count (a write that waits on the device). */
  requested?: number;
  done: number;
  failed: number;
  /** The distinct reasons that the server gave for what failed. */
  reasons: string[];
}

const reasonOf = (entry: unknown) =>
  isRecord(entry) ? asText(firstOf(entry.error, entry.message, entry.reason)) : asText(entry);

const count = (value: unknown) => (Array.isArray(value) ? value.length : asNumber(value));

/**
 * How much of a bulk call was carried out. A server answers such a call with success even when it refused
 * each single item, so look here before telling anybody that it worked.
 */
export function sumOfBulk(answer: unknown, requested?: number): BulkSum {
  const outer: Fields = isRecord(answer) ? answer : {};
  const body: Fields = isRecord(outer.data) ? outer.data : outer;
  const results = Array.isArray(body.results) ? body.results : [];
  const refused = results.filter(item => isRecord(item) && (item.success === false || item.error));
  const errors = Array.isArray(body.errors)
    ? body.errors
    : Array.isArray(body.failed)
      ? body.failed
      : refused;

  const failed = count(body.failed) ?? count(body.failedCount) ?? errors.length;
  const asked =
    asNumber(body.requested) ?? asNumber(body.total) ?? requested ?? (results.length || undefined);
  const reasons = [...new Set(errors.map(reasonOf).filter(Boolean))];
  return { requested: asked, done: Math.max(0, (asked ?? 0) - failed), failed, reasons };
}

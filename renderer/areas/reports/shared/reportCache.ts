import { raise } from '#core/events/windowEvents';
import { isRecord } from '#core/kit/answers';
import { getFacilityId } from '#core/session/facilityContext';
import { getSessionOwner } from '#core/session/sessionUser';
import { readWithOrigin } from '#ui/data/readWithOrigin';
import { unwrapData } from './reportFormats';

const LIFETIME = 30_000;

/** Answers that the sections of the page share, by their key. */
export const reportResultCache = new Map<string, { value: unknown; expires: number }>();
export const reportInFlight = new Map<string, Promise<unknown>>();

/** Equal values give equal texts, in whatever order the fields of a record stand. */
export function stableStringify(value: unknown): string {
  if (value === undefined || value === null) return 'null';
  if (Array.isArray(value)) return `[${value.map(stableStringify).join(',')}]`;
  if (!isRecord(value)) return JSON.stringify(value) ?? 'null';
  const fields = Object.keys(value).sort();
  return `{${fields.map(name => `${JSON.stringify(name)}:${stableStringify(value[name])}`).join(',')}}`;
}

/** Whose answer it is stands in the key: the page may go on with another person or hospital. */
export const reportCacheKey = (section: string, dependencies: readonly unknown[]): string =>
  `${section}::${stableStringify(dependencies)}::${getFacilityId() ?? ''}:${getSessionOwner() ?? ''}`;

/** The answer under a key: one that came within 30 seconds, one that is under way, or a new one. */
export function readReport(key: string, load: () => Promise<unknown>): Promise<unknown> {
  const kept = reportResultCache.get(key);
  if (kept && kept.expires > Date.now()) return Promise.resolve(kept.value);
  reportResultCache.delete(key);
  const underWay = reportInFlight.get(key);
  if (underWay) return underWay;
  const started = readWithOrigin(load)
    .then(({ value, fromCache }) => {
      const data = unwrapData(value);
      // After "Refresh" an older answer is nobody's any more, and the device's own copy is asked for again.
      if (!fromCache && reportInFlight.get(key) === started) {
        reportResultCache.set(key, { value: data, expires: Date.now() + LIFETIME });
        raise('velto:reports-loaded');
      }
      return data;
    })
    .finally(() => {
      if (reportInFlight.get(key) === started) reportInFlight.delete(key);
    });
  reportInFlight.set(key, started);
  return started;
}

/** "Refresh": every section that is shown asks its server anew. */
export function invalidateReportCache(): void {
  reportResultCache.clear();
  reportInFlight.clear();
  raise('velto:reports-cache-invalidated');
}

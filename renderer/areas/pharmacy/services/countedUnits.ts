import { asText } from '#core/kit/answers';

/** What lies on the counter, by words in the unit or the form. The first that fits counts. */
const COUNTED: readonly [means: RegExp, unit: string][] = [
  [/tablet|\btabs?\b/, 'tablet'],
  [/capsule|\bcaps?\b/, 'capsule'],
  [/sachet/, 'sachet'],
  [/suppositor/, 'suppository'],
  [/pessar/, 'pessary'],
  [/patch/, 'patch'],
  [/ampoule/, 'ampoule'],
  [/inhaler|aerosol/, 'inhaler'],
  [/infusion|\bbags?\b/, 'bag'],
  [/injection|vial|powder for/, 'vial'],
  [/cream|ointment|gel|tube/, 'tube'],
  [/suspension|solution|syrup|drops|lotion|mixture|mouthwash|bottle|liquid/, 'bottle'],
];

const BY_ROUTE: Readonly<Record<string, string>> = {
  inhalation: 'inhaler',
  intravenous: 'vial',
  intramuscular: 'vial',
  subcutaneous: 'vial',
  topical: 'tube',
};

/**
 * The unit in which a medicine is counted out. Servers also put the unit of the dose into that field, and nobody
 * hands out "10 mg".
 */
export function countedIn(unit: unknown, form: unknown, route: unknown): string {
  for (const text of [unit, form].map(value => asText(value).toLowerCase())) {
    const found = COUNTED.find(([means]) => means.test(text));
    if (found) return found[1];
  }
  return BY_ROUTE[asText(route).toLowerCase()] ?? 'unit';
}

export const plural = (unit: string): string =>
  /[^aeiou]y$/.test(unit) ? `${unit.slice(0, -1)}ies` : /(ch|s|x)$/.test(unit) ? `${unit}es` : `${unit}s`;

/** The word beside a number that stands elsewhere, such as in a field. */
export const unitFor = (count: unknown, unit: string): string => (Number(count) === 1 ? unit : plural(unit));

/** "1 tablet", "1,200 tablets" */
export const countText = (count: number, unit: string): string =>
  `${count.toLocaleString('en')}\u00A0${unitFor(count, unit)}`;

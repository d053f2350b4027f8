import { MEDICATION_ROUTES } from '../vocabulary';

const ROUTES_OF_FORM: [form: RegExp, routes: string[]][] = [
  [/sublingual/, ['sublingual']],
  // Before the powders, which are swallowed else.
  [/topical/, ['topical', 'other']],
  // Before the solutions, which are for the skin else.
  [/inhaler|nebuliser/, ['inhalation']],
  [/suppository|rectal/, ['rectal']],
  [/implant/, ['subcutaneous', 'other']],
  [/injection|infusion/, ['intravenous', 'intramuscular', 'subcutaneous', 'other']],
  [/tablet|capsule|syrup|suspension|oral|powder/, ['oral', 'other']],
  // Nothing says whether they are swallowed.
  [/^(solution|drops)$/, ['oral', 'topical', 'other']],
  [/cream|ointment|gel|lotion|solution|patch/, ['topical', 'other']],
  [/drops|pessary|mouthwash/, ['topical', 'other']],
];

/** The routes that exist for a form; all of them where the form is not known. */
export const routesOf = (dosageForm: string): string[] =>
  ROUTES_OF_FORM.find(([form]) => form.test(dosageForm.toLowerCase()))?.[1] ??
  MEDICATION_ROUTES.map(({ value }) => value);

/** The one usual route of a form; empty where it has several. */
export function onlyRouteOf(dosageForm: string): string {
  const routes = routesOf(dosageForm).filter(route => route !== 'other');
  return dosageForm && routes.length === 1 ? routes[0]! : '';
}

/** In what form medicines are kept: the codes that every server knows. */
export const MEDICINE_CATEGORIES: readonly string[] = [
  'tablets',
  'capsules',
  'syrups',
  'injections',
  'creams',
  'ointments',
  'lotions',
  'powders',
  'gels',
  'spray',
  'other',
];

const FORMS: readonly [means: RegExp, category: string][] = [
  [/tablet|caplet/, 'tablets'],
  [/capsule/, 'capsules'],
  [/inject|infusion|vial|ampoule/, 'injections'],
  [/cream/, 'creams'],
  [/ointment/, 'ointments'],
  [/lotion/, 'lotions'],
  [/gel/, 'gels'],
  [/powder|sachet|granule/, 'powders'],
  [/spray|inhal|aerosol/, 'spray'],
  [/syrup|suspension|solution|mixture|liquid|elixir|drops/, 'syrups'],
];

/** The category in which a catalogue's dosage form is kept. */
export function categoryOfForm(dosageForm: string): string {
  const form = dosageForm.trim().toLowerCase();
  return form && (FORMS.find(([means]) => means.test(form))?.[1] ?? 'other');
}

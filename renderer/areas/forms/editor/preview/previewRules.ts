import { seesSensitiveAnswers } from '#core/access/sensitiveAnswers';
import { wordFor } from '../../services/builderWords';
import type { PreviewCheck } from '../../services/formBuilding';
import type { FormAnswers, FormField } from '../../services/formDefinition';
import type { FormDraft } from '../../services/formPlaces';

/** Who looks at a form, and whether sensitive questions are for them. */
export const PREVIEW_VIEW_AS = [
  { value: 'doctor', label: 'Doctor', seesSensitive: seesSensitiveAnswers(['doctor']) },
  { value: 'nurse', label: 'Nurse', seesSensitive: seesSensitiveAnswers(['nurse']) },
  { value: 'clerk', label: 'Clerk', seesSensitive: seesSensitiveAnswers(['clerk']) },
] as const;
export type PreviewRole = (typeof PREVIEW_VIEW_AS)[number]['value'];

/** What of a draft the server has to know for the preview; a new wording alone changes nothing there. */
export const renderKey = ({ fields, placements }: FormDraft): string =>
  JSON.stringify([
    fields.flatMap(({ code, prefill }) => (prefill ? [[code, prefill]] : [])),
    placements.map(({ touchpoint, audience }) => [touchpoint, audience]),
  ]);

export interface WorkedOut {
  answers: FormAnswers;
  computed: Readonly<Record<string, unknown>>;
  bands: Readonly<Record<string, string | null>>;
}

const alike = (a: unknown, b: unknown) => JSON.stringify(a ?? null) === JSON.stringify(b ?? null);
const shown = (value: unknown) => (value === null || value === undefined ? 'blank' : String(value));

/** Where server and screen come to different results. */
export function differencesOf(
  { computed, bands }: PreviewCheck,
  here: WorkedOut,
  fields: readonly FormField[],
): string[] {
  const labels = Object.fromEntries(fields.map(({ code, label }) => [code, label]));
  const compare = (theirs: object, ours: Readonly<Record<string, unknown>>, more = '') =>
    Object.entries(theirs).flatMap(([code, value]) =>
      alike(value, ours[code])
        ? []
        : [`${wordFor(labels, code)}${more}: server ${shown(value)}, this screen ${shown(ours[code])}`],
    );
  return [...compare(computed, here.computed), ...compare(bands, here.bands, ' (band)')];
}

/** "The server agrees with this screen (Pain score: 4 — Treat now)." */
export function agreementText({ computed, bands }: PreviewCheck, fields: readonly FormField[]): string {
  const labels = Object.fromEntries(fields.map(({ code, label }) => [code, label]));
  const results = Object.entries(computed).map(([code, value]) => {
    const band = bands[code];
    return `${wordFor(labels, code)}: ${shown(value)}${band ? ` — ${band}` : ''}`;
  });
  return `The server agrees with this screen${results.length > 0 ? ` (${results.join('; ')})` : ''}.`;
}

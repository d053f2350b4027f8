import { asText, listOf } from '#core/kit/answers';

/** A button at the top of a patient's page that a nurse may have. */
export interface NurseChartAction {
  value: string;
  title: string;
  blurb: string;
  /** What it does, for whoever decides about it. */
  what: string;
  caution?: string;
  recommended?: boolean;
}

/** A nurse who is worried must always be able to say so. */
export const ALWAYS_ON_CHART_ACTION = 'flag_for_doctor';

export const NURSE_CHART_ACTIONS: readonly NurseChartAction[] = [
  {
    value: ALWAYS_ON_CHART_ACTION,
    title: 'Flag for Doctor',
    blurb: 'Tells the doctors that she is worried about a patient.',
    what: 'Sends a message and an urgent alert to the doctors who treat the patient, or to anybody else she chooses.',
  },
  {
    value: 'record_vitals',
    title: 'Record vitals',
    blurb: 'Enters pulse, pressure, temperature and other readings.',
    what: 'Opens the form for vital signs. What she saves appears in the chart at once and can alert others.',
    recommended: true,
  },
  {
    value: 'give_medicines',
    title: 'Medicines',
    blurb: 'Opens the doses of this shift and records what was given.',
    what: 'Opens the patient’s medicines in the medicine round, where each dose is recorded as given, missed or held.',
    caution: 'Without it she still finds the medicine round in her menu.',
    recommended: true,
  },
  {
    value: 'write_note',
    title: 'Write note',
    blurb: 'Adds a nursing note, free or in four parts.',
    what: 'Adds a note to the chart. Everybody who may read the chart reads it, and nobody can remove it.',
    recommended: true,
  },
  {
    value: 'hand_over',
    title: 'Hand over',
    blurb: 'Passes this patient to the nurse who takes over.',
    what: 'Writes a handover note for one patient to a colleague. She remains responsible until it is taken on.',
    recommended: true,
  },
];

export const NURSE_CHART_ACTIONS_REASSURANCE =
  'What she cannot do here she can still read: nothing of the chart is hidden from her by this.';

const isKnown = (value: string) => NURSE_CHART_ACTIONS.some(action => action.value === value);

/** The values of whatever the server holds, each once and in the catalogue's order, with the one that is always on. */
export function normalizeNurseChartActions(value: unknown): string[] {
  const chosen = new Set(listOf<unknown>(value, 'actions').map(asText));
  return NURSE_CHART_ACTIONS.map(action => action.value).filter(
    action => action === ALWAYS_ON_CHART_ACTION || chosen.has(action),
  );
}

/** With what a nurse begins until somebody has chosen for her. */
export const USUAL_CHART_ACTIONS: readonly string[] = normalizeNurseChartActions(
  NURSE_CHART_ACTIONS.filter(action => action.recommended).map(action => action.value),
);

export function toggleNurseChartAction(chosen: readonly string[], value: string): string[] {
  if (value === ALWAYS_ON_CHART_ACTION) return normalizeNurseChartActions(chosen);
  return normalizeNurseChartActions(
    chosen.includes(value) ? chosen.filter(each => each !== value) : [...chosen, value],
  );
}

/** What is wrong with a choice, in sentences. */
export function validateNurseChartActions(chosen: readonly string[]): string[] {
  const problems: string[] = [];
  if (!chosen.includes(ALWAYS_ON_CHART_ACTION)) problems.push('A nurse must be able to flag a patient.');
  const unknown = chosen.filter(value => !isKnown(value));
  if (unknown.length > 0) problems.push(`Not known here: ${unknown.join(', ')}.`);
  return problems;
}

export const nurseChartActionsDiffer = (a: unknown, b: unknown): boolean =>
  normalizeNurseChartActions(a).join() !== normalizeNurseChartActions(b).join();

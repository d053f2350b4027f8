/*
 * Checks what was typed into the entry form and turns its values into separate requests for vital
 * signs and ventilator settings. A key prefix keeps the two apart: it is put on for the form,
 * recognised in the checks, and cut off again before sending. The texts at the end word the
 * outcome of those requests.
 */
import type { MeasureField, MeasureTexts } from '#core/clinical/measureRules';
import { typedMeasure } from '#core/clinical/measureRules';
import { formatTime } from '#core/kit/dates';
import type { MeasureOutcome, MeasureWrite } from '#ui/clinical/useMeasures';
import { icuAdmissionsService } from '../services/icuAdmissionsService';
import { VENTILATOR_FIELDS } from './icuVitals';

/** Settings and vital signs share names such as "fio2": in the form the settings carry this before theirs. */
const MACHINE = 'ventilator.';
const ofMachine = (key: string) => key.startsWith(MACHINE);

export const MACHINE_FIELDS: readonly MeasureField[] = VENTILATOR_FIELDS.map(field => ({
  ...field,
  key: MACHINE + field.key,
}));

/** Settings say nothing without their mode, and pressures that changed places are a slip. */
export function checkEntry(texts: MeasureTexts): Record<string, string> {
  // One filled setting is enough to demand the mode; blanks do not count, so a patient without a
  // ventilator needs none.
  const hasSettings = Object.entries(texts).some(([key, text]) => ofMachine(key) && text.trim() !== '');
  // A missing or unreadable pressure is undefined and is not compared. Equal pressures pass; 60
  // over 90 marks the diastolic field.
  const [upper, lower] = ['systolicBP', 'diastolicBP'].map(key => typedMeasure(texts[key] ?? ''));
  return {
    ...(hasSettings && !texts[`${MACHINE}mode`] && { [`${MACHINE}mode`]: 'Select a mode' }),
    ...(upper !== undefined &&
      lower !== undefined &&
      lower > upper && { diastolicBP: 'Above the systolic: were they swapped?' }),
  };
}

/** Vital signs and settings go out apart, so that one of them can fail alone. */
export function entryWrites(
  id: string,
  values: Record<string, number | string>,
  recordedAt: string,
): MeasureWrite[] {
  const keys = Object.keys(values);
  // The keys of a write keep the form's prefix, while its body uses the server's names: fio2 40
  // and ventilator.fio2 45 both leave as "fio2", in different requests.
  const [own, machine] = [keys.filter(key => !ofMachine(key)), keys.filter(ofMachine)];
  const vitals = Object.fromEntries(own.map(key => [key, values[key]]));
  const settings = Object.fromEntries(machine.map(key => [key.slice(MACHINE.length), values[key]]));
  // A group without values makes no write. Nothing goes out here either: each request starts when
  // its send is called.
  return [
    ...(own.length > 0
      ? [{ keys: own, send: () => icuAdmissionsService.recordVitals(id, { recordedAt, ...vitals }) }]
      : []),
    ...(machine.length > 0
      ? [
          {
            keys: machine,
            send: () => icuAdmissionsService.recordVentilatorSettings(id, { recordedAt, ...settings }),
          },
        ]
      : []),
  ];
}

export const savedText = (who: string, { recordedAt }: MeasureOutcome): string =>
  `Vitals saved for ${who} at ${formatTime(recordedAt)}. Use View Vitals to see or correct them.`;

/**
 * The reason is told when nothing was saved; with 2 of 3 saved, the text counts 1 failed instead.
 */
export const failedText = ({ saved, sent, reason }: MeasureOutcome): string =>
  saved === 0
    ? `Could not record vitals: ${reason || 'request failed'}`
    : `${saved} of ${sent} saved — ${sent - saved} failed. The failed entries are still open.`;

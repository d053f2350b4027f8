import type { Fields } from '#core/kit/answers';
import { type DateValue, parseMoment, timeNow } from '#core/kit/dates';
import { ED_OUTCOME_TO_STATUS } from './departureWords';

/** What somebody enters when a patient leaves the emergency department. */
export interface DepartureForm {
  /** A key of `ED_OUTCOME_TO_STATUS`. */
  outcome: string;
  notes: string;
  dischargeInstructions: string;
  disciplineSeen: string[];
  dateTimeSeen: string;
  disposition: string;
  conditionAtDisposition: string;
  finalDiagnosis: string;
  finalDiagnosisCode: string;
  finalDiagnosisCodeSet: string;
  losReasons: string[];
  diagnosisCategory: string;
  traumaMechanism: string;
  traumaSite: string;
  traumaType: string;
  syndrome: string;
  deadOnArrival: boolean;
  familyViolence: boolean;
}

export const EMPTY_DEPARTURE: DepartureForm = {
  outcome: '',
  notes: '',
  dischargeInstructions: '',
  disciplineSeen: [],
  dateTimeSeen: '',
  disposition: '',
  conditionAtDisposition: '',
  finalDiagnosis: '',
  finalDiagnosisCode: '',
  finalDiagnosisCodeSet: '',
  losReasons: [],
  diagnosisCategory: '',
  traumaMechanism: '',
  traumaSite: '',
  traumaType: '',
  syndrome: '',
  deadOnArrival: false,
  familyViolence: false,
};

const HOUR = 3_600_000;

/** More than twelve hours ask for their reasons; without a known arrival nobody is asked. */
export function isLongStay(arrival: DateValue, now: number = timeNow().getTime()): boolean {
  const began = parseMoment(arrival)?.getTime();
  return began !== undefined && (now - began) / HOUR > 12;
}

function given(fields: Fields): Fields {
  const said = ([, value]: [string, unknown]) =>
    Array.isArray(value) ? value.length > 0 : value !== '' && value !== undefined && value !== false;
  return Object.fromEntries(Object.entries(fields).filter(said));
}

/** The discharge as it is sent: only what somebody entered, and only what belongs to their choices. */
export function departureBody(form: DepartureForm): Fields & { outcome: string } {
  const outcome = ED_OUTCOME_TO_STATUS[form.outcome] ?? form.outcome.trim();
  const finalDiagnosis = form.finalDiagnosis.trim();
  const isTrauma = form.diagnosisCategory === 'trauma';
  const dispositionDetails = given({
    disciplineSeen: form.disciplineSeen,
    dateTimeSeen: form.dateTimeSeen,
    disposition: form.disposition,
    conditionAtDisposition: form.conditionAtDisposition,
    finalDiagnosis,
    finalDiagnosisCode: finalDiagnosis && form.finalDiagnosisCode,
    finalDiagnosisCodeSet: finalDiagnosis && form.finalDiagnosisCodeSet,
    losReasons: form.losReasons,
    diagnosisCategory: form.diagnosisCategory,
    ...(isTrauma
      ? {
          traumaMechanism: form.traumaMechanism,
          traumaSite: form.traumaSite,
          traumaType: form.traumaType,
        }
      : { syndrome: form.diagnosisCategory && form.syndrome }),
    doa: outcome === 'deceased' && form.deadOnArrival,
    familyViolence: form.familyViolence,
  });
  const hasDetails = Object.keys(dispositionDetails).length > 0;
  return {
    outcome,
    ...given({ notes: form.notes.trim(), dischargeInstructions: form.dischargeInstructions.trim() }),
    ...(hasDetails && { dispositionDetails }),
  };
}

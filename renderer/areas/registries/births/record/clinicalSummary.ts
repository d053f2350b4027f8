import { doctorDashboardService } from '#areas/doctor/services/doctorDashboardService';
import { outpatientVisitsService } from '#areas/doctor/services/outpatientVisitsService';
import { patientFields } from '#areas/patients/services/patient';
import { type PatientVisit, patientVisitOf } from '#areas/patients/services/patientVisit';
import { asText, type Fields, firstOf, idOf, inside, isRecord, recordOf, recordsIn } from '#core/kit/answers';
import { formatDay } from '#core/kit/dates';
import { newestFirst } from '#core/kit/words';

export interface ClinicalFacts {
  complaints: string[];
  diagnoses: string[];
}

export interface ChildClinicalSummary {
  diagnosis: string;
  procedure: string;
  complaints: string;
  history: string;
  visits: string[];
}

/** A code may come as a text or with its words. */
export const codedText = (value: unknown): string =>
  isRecord(value)
    ? asText(firstOf(value.display, value.name, value.text, value.value, value.label))
    : asText(value).replace(/^--$/, '');

const distinct = (texts: readonly unknown[]) => [...new Set(texts.map(codedText).filter(Boolean))];
const VISITS = 5;

/** What the last visits were about, the newest first. */
function clinicalFactsOf(visits: readonly PatientVisit[]): ClinicalFacts {
  const sorted = newestFirst(visits, visit => visit.at);
  return {
    complaints: distinct(sorted.map(({ reason }) => reason)),
    diagnoses: distinct(sorted.map(({ diagnosis, record }) => diagnosis || record.soapAssessment)),
  };
}

/** What a doctor wants to know before examining a child; what nobody wrote down stays empty. */
export function buildChildClinicalSummary(
  summary: Fields,
  { complaints, diagnoses }: ClinicalFacts,
): ChildClinicalSummary {
  return {
    diagnosis: codedText(summary.activeDiagnosis) || diagnoses.slice(0, 3).join(', '),
    procedure: codedText(summary.recentProcedure),
    complaints: complaints.slice(0, 3).join(', '),
    history: patientFields.chronicConditions(summary),
    visits: recordsIn(summary.recentVisits)
      .slice(0, VISITS)
      .map(patientVisitOf)
      .map(({ at, reason, diagnosis }) =>
        [formatDay(at, 'short', ''), reason || diagnosis].filter(Boolean).join(': '),
      )
      .filter(Boolean),
  };
}

export async function loadClinicalSummary(
  patientId: string,
  signal?: AbortSignal,
): Promise<ChildClinicalSummary> {
  const answer = recordOf(await doctorDashboardService.getPatientSummary(patientId, signal)) ?? {};
  // Some servers put what is known of the illness into a part of its own.
  const summary: Fields = { ...inside(answer.clinicalSummary), ...answer };
  const recent = recordsIn(summary.recentVisits).slice(0, VISITS);
  const visits = await Promise.all(
    recent.map(async visit => {
      // A stay in a ward, or a visit that can't be read, is known as far as the list tells of it.
      const id = idOf(visit);
      const whole = id && (await outpatientVisitsService.getById(id, signal).catch(() => undefined));
      return patientVisitOf({ ...visit, ...recordOf(whole) });
    }),
  );
  return buildChildClinicalSummary(summary, clinicalFactsOf(visits));
}

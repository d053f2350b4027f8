import {
  asNumber,
  asText,
  type Fields,
  firstOf,
  idOf,
  isRecord,
  type Page,
  recordsIn,
} from '#core/kit/answers';
import { queryOf } from '#core/kit/paths';
import type { ReadQuery } from '#core/session/facilityReads';
import { pharmacy, pharmacyPage, pharmacyRecord } from './pharmacyCalls';

/** What somebody found as a course was looked at again. */
interface AmsReviewed extends AmsReview {
  by: string;
  at: string;
}

/** A prescriber's request to use a medicine that somebody has to agree to, and what became of it. */
export interface AmsRequest {
  id: string;
  patientName: string;
  patient: Fields;
  medicineName: string;
  dose: string;
  clinicalJustification: string;
  prescriberName: string;
  requestedAt: string;
  /** "pending", "approved", "rejected", "expired" or "cancelled". */
  status: string;
  stopDate: string;
  reviewDueAt: string;
  decisionNotes: string;
  decidedByName: string;
  reviews: readonly AmsReviewed[];
}

export interface AmsDecision {
  approve: boolean;
  approvedDurationDays?: number;
  reviewInHours?: number;
  /** Defined daily doses of the whole course. */
  dddTotal?: number;
  decisionNotes?: string;
}

export interface AmsReview {
  outcome: string;
  extendDays?: number;
  notes?: string;
}

const nameIn = (holder: unknown) => (isRecord(holder) ? holder.name : undefined);

function amsRequestOf(row: Fields): AmsRequest {
  const patient = isRecord(row.patient) ? row.patient : {};
  const patientName = asText(firstOf(row.patientName, patient.name)) || 'Unknown patient';
  return {
    id: idOf(row),
    patientName,
    // Whose allergies are read before somebody decides.
    patient: { ...patient, _id: idOf(patient) || asText(row.patientId), name: patientName },
    medicineName: asText(firstOf(row.medicineName, row.drugName, row.drug)),
    dose: asText(row.dose),
    clinicalJustification: asText(row.clinicalJustification),
    prescriberName: asText(firstOf(row.prescriberName, nameIn(row.prescriber))),
    requestedAt: asText(firstOf(row.requestedAt, row.createdAt)),
    status: asText(row.status).toLowerCase() || 'pending',
    stopDate: asText(row.stopDate),
    reviewDueAt: asText(row.reviewDueAt),
    decisionNotes: asText(row.decisionNotes),
    decidedByName: asText(row.decidedByName),
    reviews: recordsIn(row.reviews).map(each => ({
      outcome: asText(each.outcome),
      extendDays: asNumber(each.extendDays),
      notes: asText(each.notes),
      by: asText(each.by),
      at: asText(each.at),
    })),
  };
}

/** A record shows beside the medicine whether somebody has agreed to it. */
const REQUESTS = { collection: 'formulary-approvals', changes: ['medications'] };

export const antimicrobialCalls = {
  /** `tab` is "requests" or "reviews": what waits for a decision, or for a second look. */
  getAntimicrobialRequests: async (query?: ReadQuery, signal?: AbortSignal): Promise<Page<AmsRequest>> => {
    const page = await pharmacyPage('antimicrobialRequests', query, signal, 'requests');
    return { ...page, rows: page.rows.map(amsRequestOf) };
  },
  decideAntimicrobialRequest: (id: string, decision: AmsDecision) =>
    pharmacy.online('decideAntimicrobial', [id], decision, REQUESTS),
  /** `known` is the course as the screen showed it: extended by two people, it would last twice as long. */
  reviewAntimicrobialCourse: (id: string, review: AmsReview, known?: AmsRequest) =>
    pharmacy.online('reviewAntimicrobial', [id], review, {
      ...REQUESTS,
      decidedOn: known && {
        read:
          pharmacy.addressOf('antimicrobialRequests') +
          queryOf({ status: 'all', search: known.medicineName, limit: 500 }),
        facts: {
          'last day': [known.stopDate, `${id}.stopDate`],
          'next review': [known.reviewDueAt, `${id}.reviewDueAt`],
        },
        by: [`${id}.reviewedByName`],
      },
    }),
  getAntimicrobialReport: (query?: ReadQuery, signal?: AbortSignal) =>
    pharmacyRecord('antimicrobialReport', undefined, query, signal),
};

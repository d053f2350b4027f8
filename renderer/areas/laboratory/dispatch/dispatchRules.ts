import { asText, type Fields, firstOf, inside } from '#core/kit/answers';
import { formatDateTime, formatTime, isToday } from '#core/kit/dates';
import { vocabulary } from '#ui/badges/vocabulary';
import { patientAge, patientNumber } from '#ui/people/patientFacts';
import type { TestNames } from '../services/labCatalogService';
import { type LabOrder, orderedTestNames } from '../services/labOrder';
import { labPersonOf, nameIn } from '../services/labPerson';
import { displayRequestPatientId, labPatient } from '../shared/requests/labIdentity';

/** Today's times need no date. */
const briefTime = (moment: string): string => (isToday(moment) ? formatTime(moment) : formatDateTime(moment));

/** A finished request on its way back to whoever ordered it. */
export interface DispatchRow extends LabOrder {
  id: string;
  /** Empty while nobody knows whose it is. */
  patientLabel: string;
  patientMrnDisplay: string;
  rxId: string;
  isExternal: boolean;
  /** Empty while nobody knows who ordered it. */
  doctor: string;
  doctorNotifiable: boolean;
  testLabel: string;
  completedTime: string;
}

export function toDispatchRow(order: LabOrder, names: TestNames = {}): DispatchRow {
  const { _id: id, approvalStatus, completedAt, dispatchedAt } = order;
  const number = displayRequestPatientId(order);
  return {
    ...order,
    id,
    patientLabel: order.isPatientKnown ? order.patient.name : '',
    patientMrnDisplay: number === '—' ? '' : number,
    rxId: order.requestNumber || id || '—',
    isExternal: approvalStatus !== '' && approvalStatus !== 'NOT_REQUIRED' && order.isExternal,
    doctor: order.isRequesterKnown ? order.requester : '',
    doctorNotifiable: order.requesterId !== '',
    testLabel: orderedTestNames(order, names).join(', ') || '—',
    status: dispatchedAt ? 'dispatched' : order.status || '—',
    completedTime: completedAt ? briefTime(completedAt) : '',
  };
}

export const DISPATCH_STATUSES = vocabulary({
  pending: ['Pending', 'warning'],
  completed: ['Ready', 'info'],
  ready: ['Ready', 'info'],
  in_progress: ['In Progress', 'info'],
  critical: ['Critical', 'critical'],
  dispatched: ['Dispatched', 'good'],
});

export const isDispatched = ({ status }: DispatchRow): boolean => status === 'dispatched';

const isNotifiable = ({ requestedBy, requestedById, doctorId }: Fields): boolean =>
  Boolean(firstOf(requestedBy, requestedById, doctorId));

/** A critical value of which somebody has to take note, or be told. */
export interface CriticalEntry {
  id: string;
  /** A panel may have several critical values in one result. */
  key: string;
  /** Empty while nobody knows whose it is. */
  patient: string;
  /** The patient's number and age, which tell namesakes apart. */
  whose: string;
  reference: string;
  test: string;
  value: string;
  /** The critical value that was wrong, as somebody may have been told it. */
  correctedFrom: string;
  time: string;
  clinician: string;
  isNotifiable: boolean;
  /** "Message sent to Henry Vagi, 02:51", once somebody was told. */
  told: string;
  /** "high" or "low". */
  criticality: string;
  threshold: string;
}

/** A message lies somewhere until it is read; on the telephone somebody has heard it. */
function toldText({ notifiedAt, notifiedTo, notifiedMethod }: Fields): string {
  if (!notifiedAt) return '';
  const isHeard = notifiedMethod === 'phone' || notifiedMethod === 'in_person';
  const whom = asText(notifiedTo) || 'the clinician';
  return `${isHeard ? `${whom} was told` : `Message sent to ${whom}`}, ${briefTime(asText(notifiedAt))}`;
}

export function toCriticalEntry(entry: Fields): CriticalEntry {
  const { request, patient, value, unit, valueUnit, thresholdValue, thresholdUnit } = entry;
  const id = asText(firstOf(entry.resultId, entry.id, entry._id));
  const number = firstOf(
    entry.requestNumber,
    inside(request).requestNumber,
    entry.patientMrn,
    inside(patient).mrn,
    inside(request).patientMrn,
  );
  const isKnown = entry.patientIdentityResolved !== false;
  const isClinicianKnown = entry.clinicianIdentityResolved !== false;
  const withUnit = (amount: unknown, its: unknown) => [amount, its].map(asText).filter(Boolean).join(' ');
  const known = labPatient({ patient: labPersonOf(entry) });
  const test = nameIn(entry.testName, inside(entry.test).name, entry.observationCode) || '—';
  return {
    id,
    key: `${id} ${test}`,
    whose: isKnown ? [patientNumber(known), patientAge(known)].filter(Boolean).join(' · ') : '',
    patient: isKnown ? nameIn(entry.patientName, inside(patient).name, patient) : '',
    reference: asText(number) || `Result ${id.slice(0, 8)}`,
    test,
    value: firstOf(value) === undefined ? '—' : withUnit(value, firstOf(valueUnit, unit)),
    correctedFrom:
      firstOf(entry.correctedFrom) === undefined
        ? ''
        : withUnit(entry.correctedFrom, firstOf(valueUnit, unit)),
    time: briefTime(asText(firstOf(entry.createdAt, entry.resultDate))),
    clinician: isClinicianKnown ? nameIn(entry.requestedByName, entry.requestingClinicianName) : '',
    isNotifiable: isNotifiable(entry),
    told: toldText(entry),
    criticality: asText(entry.criticality),
    threshold: firstOf(thresholdValue) === undefined ? '' : withUnit(thresholdValue, thresholdUnit),
  };
}

export const CANNOT_NOTIFY = 'Cannot notify — no clinician on request';

export const notifyLabel = ({ isNotifiable: can, clinician }: CriticalEntry): string =>
  !can ? CANNOT_NOTIFY : clinician ? `Notify ${clinician}` : 'Notify ordering clinician';

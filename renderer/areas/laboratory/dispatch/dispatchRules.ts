import { readableUnits } from '#core/display/measures';
import { momentText } from '#core/kit/dates';
import { vocabulary } from '#ui/badges/vocabulary';
import { patientAge, patientNumber } from '#ui/people/patientFacts';
import type { CriticalValue } from '../services/criticalValue';
import type { TestNames } from '../services/labCatalogService';
import { type LabOrder, orderedTestNames } from '../services/labOrder';
import { displayRequestPatientId, labPatient } from '../shared/requests/labIdentity';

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
    completedTime: completedAt ? momentText(completedAt) : '',
  };
}

export const DISPATCH_STATUSES = vocabulary({
  pending: ['Pending', 'warning'],
  completed: ['Ready'],
  ready: ['Ready'],
  in_progress: ['In Progress', 'info'],
  critical: ['Critical', 'critical'],
  dispatched: ['Dispatched'],
});

export const isDispatched = ({ status }: DispatchRow): boolean => status === 'dispatched';

/** A critical value of which somebody has to take note, or be told. */
export interface CriticalEntry {
  id: string;
  requestId: string;
  /** When somebody was told, as the server gave it. */
  notifiedAt: string;
  /** A panel may have several critical values in one result. */
  key: string;
  /** Empty while nobody knows whose it is. */
  patient: string;
  /** The patient's number and age, which tell namesakes apart. */
  whose: string;
  /** Where the patient is by now, whom the laboratory calls about. */
  place: string;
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
function toldText({ notifiedAt, notifiedTo, notifiedMethod }: CriticalValue): string {
  if (!notifiedAt) return '';
  const isHeard = notifiedMethod === 'phone' || notifiedMethod === 'in-person';
  const whom = notifiedTo || 'the clinician';
  return `${isHeard ? `${whom} was told` : `Message sent to ${whom}`}, ${momentText(notifiedAt)}`;
}

const withUnit = (value: string, unit: string, missing = '') =>
  value ? readableUnits([value, unit].filter(Boolean).join(' ')) : missing;

export function toCriticalEntry(found: CriticalValue): CriticalEntry {
  const { _id: id, unit, isPatientKnown, person, isNotifiable, criticality } = found;
  const known = labPatient({ patient: person });
  const test = found.testName || '—';
  return {
    id,
    requestId: found.requestId,
    notifiedAt: found.notifiedAt,
    key: `${id} ${test}`,
    whose: isPatientKnown ? [patientNumber(known), patientAge(known)].filter(Boolean).join(' · ') : '',
    patient: isPatientKnown ? person.name : '',
    place: [found.ward, found.bedNumber].filter(Boolean).join(' · '),
    reference: found.number || `Result ${id.slice(0, 8)}`,
    test,
    value: withUnit(found.value, unit, '—'),
    correctedFrom: withUnit(found.correctedFrom, unit),
    time: momentText(found.foundAt),
    clinician: found.requester,
    isNotifiable,
    told: toldText(found),
    criticality,
    threshold: withUnit(found.threshold, found.thresholdUnit),
  };
}

const CANNOT_NOTIFY = 'Cannot notify — no clinician on request';

export const notifyLabel = ({ isNotifiable: can, clinician }: CriticalEntry): string =>
  !can ? CANNOT_NOTIFY : clinician ? `Notify ${clinician}` : 'Notify ordering clinician';

/*
 * Lays out an imaging request as label and value pairs for a fact list, and words its appointment
 * as one line. The appointment text is a function of its own and also fills the "Planned for" row.
 */
import type { ImagingRequest } from '#areas/laboratory/services/imagingRequestsService';
import { asText, firstOf } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { inCapitals } from '#core/kit/words';
import type { Fact } from '#ui/page/FactList';
import { firstRaised } from './cardVocabulary';

/**
 * Passes an absent time on as undefined, so that the appointment line can drop it and show the
 * place alone.
 */
const time = (value: string | undefined) => (value ? formatDateTime(value) : undefined);

/** "4 Jan 2027, 13:30 · X-ray room 1": when and where the patient is expected. */
export const imagingAppointment = ({ scheduledAt, schedulingLocation }: ImagingRequest): string =>
  [time(scheduledAt), schedulingLocation].filter(Boolean).join(' · ');

/**
 * The order here is the order of the rows. A row's value may be empty or false: transport and
 * contrast give their sentence only for a value of exactly true, and false for anything else,
 * unset included.
 */
export const imagingFacts = (request: ImagingRequest): Fact[] => [
  ['Number', request.requestNumber],
  ['Status', inCapitals(request.status)],
  ['Priority', firstRaised(request.priority)],
  ['Requested', time(firstOf(request.requestedAt, request.createdAt))],
  ['Requested by', request.requestingClinicianName],
  ['Called off', asText(request.cancelReason)],
  ['Planned for', imagingAppointment(request)],
  ['Transport', request.patientTransportRequired === true && 'The patient has to be brought'],
  ['Contrast medium', request.requiresContrast === true && 'Required'],
  ['Clinical indication', request.clinicalIndication],
  ['Suspected diagnosis', asText(request.suspectedDiagnosis)],
  ['Special instructions', request.specialInstructions],
];

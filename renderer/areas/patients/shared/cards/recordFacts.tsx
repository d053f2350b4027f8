import type { ImagingRequest } from '#areas/laboratory/services/imagingRequestsService';
import { firstOf } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { inCapitals } from '#core/kit/words';
import type { Fact } from '#ui/page/FactList';
import { firstRaised } from './cardVocabulary';

const time = (value: string | undefined) => (value ? formatDateTime(value) : undefined);

export const imagingFacts = (request: ImagingRequest): Fact[] => [
  ['Number', request.requestNumber],
  ['Status', inCapitals(request.status)],
  ['Priority', firstRaised(request.priority)],
  ['Requested', time(firstOf(request.requestedAt, request.createdAt))],
  ['Requested by', request.requestingClinicianName],
  ['Clinical indication', request.clinicalIndication],
];

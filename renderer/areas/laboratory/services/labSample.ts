import { asText, firstOf, idOf, inside } from '#core/kit/answers';
import { code, type RecordBy, recordReader, reference, text } from '#core/kit/records';
import { labOrderOf } from './labOrder';
import { nameIn } from './labPerson';

const requestId = reference('request', 'requestId', 'labRequestId');

/** A sample, with the order for which it was taken. */
export const labSampleOf = recordReader(
  'sample',
  {
    /** Empty where a sample names none. */
    requestId,
    /** Servers send the order whole, or write into the sample what they tell of it. */
    order: sample => {
      const { _id, id, notes, testType, testName = testType, ...told } = sample;
      const request = inside(sample.request);
      const patient = firstOf(request.patient, sample.patient);
      return labOrderOf({ testName, ...told, ...request, patient, _id: requestId(sample) });
    },
    barcode: text('barcode'),
    /** What stands on the paper, where there is no barcode. */
    number: text(
      'barcode',
      'request.requestNumber',
      'sampleId',
      'accessionNumber',
      'serviceRequestId',
      'rxId',
    ),
    sampleType: text('sampleType', 'specimenTypeDescription', 'specimenType'),
    /** "EDTA", "Purple (EDTA)"; and "Capillary" or "Catheter", which changes what a value means. */
    container: text('containerType'),
    method: text('collectionMethod'),
    collectedBy: sample =>
      nameIn(
        sample.collectedByName,
        sample.collectorDisplay,
        sample.orderedBy,
        sample.doctor,
        sample.doctorName,
      ),
    collectedAt: text('collectionTime', 'collectedAt', 'receivedAt'),
    status: code('request.status', 'status'),
    notes: text('notes', 'clinicalNotes'),
    facilityId: reference('facilityId', 'facility'),
    laboratoryId: sample =>
      idOf(firstOf(sample.laboratoryId, sample.laboratory)) || asText(sample.laboratoryId),
  },
  'specimens',
);
export type LabSample = RecordBy<typeof labSampleOf>;

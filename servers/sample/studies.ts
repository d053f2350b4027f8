import { createHash } from 'node:crypto';
import type { Sample } from '../kit/sample';

/** A study in the picture archive, with the identifiers that both sides know it by. */
export interface Study {
  _id: string;
  orthancStudyId: string;
  studyInstanceUid: string;
  patientId?: string;
  patientName?: string;
  description?: string;
  modality?: string;
  studyDate: string;
  instances: number;
}

/** The archive names its studies by five groups of digits, DICOM by numbers and points. */
export function studyIdsOf(key: string): Pick<Study, 'orthancStudyId' | 'studyInstanceUid'> {
  const hash = createHash('sha1').update(`study/${key}`).digest('hex');
  return {
    orthancStudyId: hash.match(/.{8}/g)!.join('-'),
    studyInstanceUid: `1.2.826.0.1.3680043.8.498.${BigInt(`0x${hash.slice(0, 16)}`)}`,
  };
}

interface Request {
  _id: string;
  patientId: string;
  studyDescription: string;
  modality: string;
  orthancStudyId?: string;
  studyInstanceUid?: string;
  requestedAt: string;
}

/** The pictures of every request that has some. */
export const studies = (sample: Sample): object[] =>
  sample.rows<Request>('ehr/imaging-requests').flatMap(request => {
    const { orthancStudyId, studyInstanceUid, patientId, modality } = request;
    if (!orthancStudyId || !studyInstanceUid) return [];
    const patient = sample.rows<{ fullName: string }>('ehr/patients').find(each => each._id === patientId);
    return {
      _id: orthancStudyId,
      id: orthancStudyId,
      orthancStudyId,
      studyInstanceUid,
      patientId,
      modality,
      patientName: patient?.fullName,
      description: request.studyDescription,
      studyDate: request.requestedAt,
      instances: modality === 'x_ray' ? 2 : 4,
    };
  });

import { type NicuAdmission, nicuAdmissionOf } from '#areas/inpatient/services/nicuAdmission';
import { waitingWrites } from '#core/http/waitingWrites';
import { asText, inside, isRecord } from '#core/kit/answers';
import { birthOf } from './birth';

/** One that was made here with the registration of a birth: until that is sent nothing can be done with it. */
export const isUnsentStay = (stay: NicuAdmission): boolean => stay._ofBirth === true;

/** Babies who were admitted here and whom the server does not know of yet. */
export async function waitingAdmissions(): Promise<NicuAdmission[]> {
  const { changes } = await waitingWrites();
  const waiting = changes.filter(({ kind, refused }) => kind === 'new' && !refused);
  const admitted = waiting
    .filter(({ collection }) => collection === 'nicu-admissions')
    .map(({ fields }) => nicuAdmissionOf({ ...fields, status: 'active' }));
  const born = waiting
    .filter(({ collection, fields }) => collection === 'births' && isRecord(fields.nicuAdmission))
    .map(({ id, fields }) => {
      const { name, bornAt, gender, setSize, orderInSet, isMultiple } = birthOf(fields);
      return nicuAdmissionOf({
        ...inside(fields.nicuAdmission),
        _id: `${id}_nicu`,
        _isLocal: true,
        _ofBirth: true,
        status: 'active',
        _birth: fields,
        admissionDate: asText(fields._createdAt),
        patient: {
          name,
          gender,
          bornAt,
          dateOfBirth: bornAt,
          birthOrderInSet: orderInSet,
          numberOfBirths: setSize,
          isMultipleBirth: isMultiple,
        },
      });
    });
  return [...admitted, ...born];
}

import type { Immunization } from '#areas/registries/services/registryService';
import { asText, type Fields, firstOf, idOf, recordOf } from '#core/kit/answers';
import { formatDay, parseDay } from '#core/kit/dates';
import { plainText } from '#core/kit/words';

export interface VaccinationForm {
  vaccineName: string;
  vaccineCode: string;
  doseNumber: string;
  administeredDate: string;
  route: string;
  site: string;
  lotNumber: string;
  expirationDate: string;
  nextDueDate: string;
}

export const EMPTY_VACCINATION: VaccinationForm = {
  vaccineName: '',
  vaccineCode: '',
  doseNumber: '1',
  administeredDate: '',
  route: '',
  site: '',
  lotNumber: '',
  expirationDate: '',
  nextDueDate: '',
};

const REQUIRED = ['vaccineName', 'vaccineCode', 'doseNumber', 'administeredDate', 'route', 'site'] as const;

/** What is still empty and must not be, and days that can't be: the next clinic decides by them. */
export function checkVaccination(form: VaccinationForm, born = ''): Partial<VaccinationForm> {
  const { administeredDate: given, nextDueDate: next } = form;
  return {
    ...(given && born && given < born.slice(0, 10) && { administeredDate: 'This is before the birth' }),
    ...(given && next && next <= given && { nextDueDate: 'This is not after the day it was given' }),
    ...Object.fromEntries(
      REQUIRED.filter(field => !form[field].trim()).map(field => [field, 'Please fill this in']),
    ),
  };
}

/** What may be right and has to be looked at once more before it stands on the card; without `before` nobody knows it. */
export function doubtsAbout(form: VaccinationForm, before: readonly Immunization[] | undefined): string[] {
  const { administeredDate: given, expirationDate: expires } = form;
  const same = before?.find(
    each =>
      plainText(each.vaccineCode) === plainText(form.vaccineCode) &&
      plainText(each.doseNumber) === plainText(form.doseNumber),
  );
  const day = asText(same?.administeredDate);
  return [
    ...(before ? [] : ['What was given before could not be loaded: look at the vaccination card.']),
    ...(expires && given > expires ? [`Lot ${form.lotNumber} had expired on ${formatDay(expires)}.`] : []),
    ...(same
      ? [
          `Dose ${form.doseNumber} of ${form.vaccineName.trim()} is on record already${day && `, ${formatDay(day)}`}.`,
        ]
      : []),
  ];
}

// Dates without a time are sent as midnight UTC of that calendar day: in every time zone it stays the day.
const isoDay = (day: string) => (parseDay(day) ? `${day}T00:00:00.000Z` : undefined);

export function vaccinationBody(patientId: string, form: VaccinationForm): Fields {
  const { vaccineName, vaccineCode, doseNumber, route, site, lotNumber } = form;
  const [expirationDate, nextDueDate] = [isoDay(form.expirationDate), isoDay(form.nextDueDate)];
  return {
    patientId,
    vaccineName: vaccineName.trim(),
    vaccineCode: vaccineCode.trim(),
    doseNumber,
    administeredDate: isoDay(form.administeredDate),
    route,
    site: site.trim(),
    ...(lotNumber.trim() && { lotNumber: lotNumber.trim() }),
    ...(expirationDate && { expirationDate }),
    ...(nextDueDate && { nextDueDate }),
  };
}

/** The saved vaccination as the answer has it, completed by what was sent. */
export function savedVaccination(answer: unknown, sent: Fields): Immunization {
  const saved = recordOf(answer) ?? {};
  return {
    ...sent,
    ...Object.fromEntries(Object.entries(saved).filter(([, value]) => firstOf(value) !== undefined)),
    _id: idOf(saved) || `local-immunisation-${Date.now()}`,
  };
}

/** What was just saved stands before the loaded list until that holds it. */
export function withSaved(loaded: readonly Immunization[], saved: readonly Immunization[]): Immunization[] {
  const known = new Set(loaded.map(idOf));
  const same = (a: Immunization, b: Immunization) =>
    ['vaccineCode', 'doseNumber', 'administeredDate'].every(field => asText(a[field]) === asText(b[field]));
  const missing = saved.filter(
    record => !known.has(idOf(record)) && !loaded.some(other => same(record, other)),
  );
  return [...missing, ...loaded];
}

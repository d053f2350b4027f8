import { isDoseOpen } from '#areas/registries/services/doseStatus';
import { isSameVaccine } from '#areas/registries/services/immunizationReactions';
import type { PlannedDose } from '#areas/registries/services/plannedDose';
import { type Immunization, registryService } from '#areas/registries/services/registryService';
import { staffService } from '#areas/staff/services/staffService';
import { isRefusal } from '#core/http/ApiError';
import { isUuid } from '#core/http/readPaths';
import { asText, firstOf, idOf, isRecord, recordOf } from '#core/kit/answers';
import { today } from '#core/kit/dates';
import { getFacilityName } from '#core/session/sessionStore';
import { buildPrintableDocumentHtml } from '#ui/print/printableDocuments';
import { patientService } from '../../services/patientService';
import { keyOf } from '../cards/cardVocabulary';

export interface VaccinationCardDocument {
  /** A complete page that runs nothing. */
  html: string;
  fileName: string;
}

interface CardSource {
  patientId: string;
  immunizations: readonly Immunization[];
  /** What the screen knows of the patient, for where the fresh record says nothing. */
  bloodGroup?: string;
  guardian?: string;
}

const NOT_GIVEN = ['not_done', 'refused', 'contraindicated', 'entered_in_error'];

/** A card tells the next clinic what it need not give: what was refused there would never be given. */
const wasGiven = (record: Immunization) =>
  !NOT_GIVEN.includes(keyOf(firstOf(record.status, record.fhirStatus)));

const batchOf = (record: Immunization) => firstOf(record.batchNumber, record.lotNumber) ?? '--';

/** When the next dose of a vaccine is planned: the card is all that a family has at home. */
function nextDueOf(record: Immunization, plan: readonly PlannedDose[]): string | undefined {
  const vaccine = { vaccineName: asText(firstOf(record.vaccineName, record.vaccine)) };
  return plan
    .filter(dose => isDoseOpen(dose) && dose.dueDate && isSameVaccine(dose, vaccine))
    .map(({ dueDate }) => dueDate)
    .sort()[0];
}

/** Some servers name whoever gave a dose by an identifier alone. */
async function withGivers(records: readonly Immunization[]): Promise<Immunization[]> {
  const isNameless = ({ administeredBy, administeredByName }: Immunization) =>
    !administeredByName && isUuid(asText(administeredBy));
  if (!records.some(isNameless)) return [...records];
  const staff = await staffService.getAllPaginated().catch(() => []);
  const nameOf = (id: unknown) => staff.find(each => each.userId === id || each._id === id)?.name;
  return records.map(record =>
    isNameless(record) ? { ...record, administeredByName: nameOf(record.administeredBy) } : record,
  );
}

/** Grown-ups have none. One that could not be read would leave the next dose off the card. */
async function planOf(patientId: string): Promise<PlannedDose[]> {
  try {
    return await registryService.getPatientVaccineSchedule(patientId);
  } catch (error) {
    if (isRefusal(error)) return [];
    throw error;
  }
}

/** Has the server number a vaccination card and fills it with what is known of the patient. */
export async function generateVaccinationCard(source: CardSource): Promise<VaccinationCardDocument> {
  const { patientId, immunizations } = source;
  const plan = await planOf(patientId);
  const [answer, patient, given] = await Promise.all([
    registryService.generateDocument('vaccination_card', patientId),
    patientService.getById(patientId).catch(() => undefined),
    withGivers(immunizations.filter(wasGiven)),
  ]);
  const document = recordOf(answer) ?? {};
  const content = isRecord(document.content) ? document.content : document;
  const child = [content.child, content.patient].find(isRecord) ?? {};
  const bloodGroup = firstOf(patient?.bloodGroup, source.bloodGroup, child.bloodGroup);
  const filled = {
    ...content,
    immunizations: given.map(record => ({
      ...record,
      batchNumber: batchOf(record),
      nextDueDate: record.nextDueDate || nextDueOf(record, plan),
    })),
    facility: firstOf(content.facility, getFacilityName()) ?? '--',
    guardian:
      firstOf(patient?.emergencyContactName, source.guardian, content.guardian, content.motherName) ?? '--',
    ...(bloodGroup !== undefined && { child: { ...child, bloodGroup } }),
  };
  const number = asText(document.documentNumber) || idOf(patientId).slice(0, 8);
  return {
    html: buildPrintableDocumentHtml('vaccination_card', { ...document, content: filled }),
    fileName: `Vaccination_Card-${number}-${today()}.pdf`,
  };
}

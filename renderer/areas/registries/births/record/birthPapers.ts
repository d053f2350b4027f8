import { generateVaccinationCard } from '#areas/patients/shared/vaccination/vaccinationCard';
import { asText, isRecord, listOf, recordOf } from '#core/kit/answers';
import { today } from '#core/kit/dates';
import { searchStaff } from '#ui/inputs/StaffSearch';
import { buildPrintableDocumentHtml } from '#ui/print/printableDocuments';
import type { Birth } from '../../services/birth';
import { type Immunization, registryService } from '../../services/registryService';

export interface BirthPaper {
  title: string;
  html: string;
  fileName: string;
}

/** Some servers know a clinician by the address alone; whoever is not found is printed as they stand there. */
async function clinicianNamed(text: string): Promise<string> {
  if (!text.includes('@')) return text;
  const found = await searchStaff(text).catch(() => []);
  const person = found.find(each => asText(each.email).toLowerCase() === text.toLowerCase());
  return asText(person?.name) || text;
}

/** The certificate of a birth or of a stillbirth, numbered by the server. */
export async function birthCertificate(birth: Birth): Promise<BirthPaper> {
  const [kind, label] = birth.isStillbirth
    ? (['stillbirth_certificate', 'Stillbirth Certificate'] as const)
    : (['birth_certificate', 'Birth Certificate'] as const);
  const document = recordOf(await registryService.generateDocument(kind, birth._id)) ?? {};
  const content = isRecord(document.content) ? document.content : document;
  const clinicianName = await clinicianNamed(
    asText(content.attendingClinician) || asText(content.certifyingPhysician),
  );
  const number = asText(document.documentNumber) || birth._id.slice(0, 8);
  return {
    title: `${label} Preview`,
    html: buildPrintableDocumentHtml(kind, document, { clinicianName }),
    fileName: `${label.replace(/\s+/g, '_')}-${number}-${today()}.pdf`,
  };
}

/** The card that a family takes along: all that was given, whoever gave it. */
export async function vaccinationCard(
  patientId: string,
  known: { bloodGroup?: string; guardian?: string },
): Promise<BirthPaper> {
  // A card without them would say that nothing was ever given.
  const immunizations = listOf<Immunization>(
    await registryService.getPatientImmunizationHistory(patientId),
    ...['immunizations', 'vaccinations'],
  );
  const card = await generateVaccinationCard({ patientId, immunizations, ...known });
  return { title: 'Vaccination Card Preview', ...card };
}

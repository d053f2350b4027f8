import { generateVaccinationCard } from '#areas/patients/shared/vaccination/vaccinationCard';
import { listOf } from '#core/kit/answers';
import type { Birth } from '../../services/birth';
import { type Immunization, registryService } from '../../services/registryService';
import { recordDocument } from '../../shared/recordDocument';

export interface BirthPaper {
  title: string;
  html: string;
  fileName: string;
}

/** The certificate of a birth or of a stillbirth, numbered by the server. */
export async function birthCertificate(birth: Birth): Promise<BirthPaper> {
  const [kind, label] = birth.isStillbirth
    ? (['stillbirth_certificate', 'Stillbirth Certificate'] as const)
    : (['birth_certificate', 'Birth Certificate'] as const);
  return { title: `${label} Preview`, ...(await recordDocument(kind, birth._id, label)) };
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

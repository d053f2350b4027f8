import { patientService } from './patientService';

const isNameless = (name: string): boolean => /^unknown\b/i.test(name.trim());

/** A paper of somebody whom nobody knew then names them as they are called now: "Ada Low (brought in as Unknown 7)". */
export async function nameOnPaper(written: string, patientId: string): Promise<string> {
  if (!patientId || !isNameless(written)) return written;
  const patient = await patientService.getById(patientId).catch(() => undefined);
  return patient?.name && !isNameless(patient.name) ? `${patient.name} (brought in as ${written})` : written;
}

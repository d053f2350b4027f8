import type { Problems } from '#ui/dialogs/useDraft';
import type { Competency, WorkProfile } from '../services/rosterRecords';
import { rosterService } from '../services/rosterService';

type Numbers = 'contractHoursPerFortnight' | 'minRestHours' | 'maxConsecutiveShifts' | 'maxConsecutiveNights';
export type WorkProfileForm = Omit<WorkProfile, Numbers> & Record<Numbers, number | ''>;

export const workProfileForm = (profile: WorkProfile): WorkProfileForm => ({
  ...profile,
  contractHoursPerFortnight: profile.contractHoursPerFortnight ?? '',
  minRestHours: profile.minRestHours ?? '',
  maxConsecutiveShifts: profile.maxConsecutiveShifts ?? '',
  maxConsecutiveNights: profile.maxConsecutiveNights ?? '',
});

const LIMITS = [
  'grade',
  'contractHoursPerFortnight',
  'minRestHours',
  'maxConsecutiveShifts',
  'maxConsecutiveNights',
] as const;

/** What is emptied is not sent, so that a limit would go on to hold after "saved". */
export const emptiedIn = (form: WorkProfileForm, before: WorkProfileForm): Problems<WorkProfileForm> =>
  Object.fromEntries(
    LIMITS.filter(name => `${before[name]}`.trim() !== '' && `${form[name]}`.trim() === '').map(name => [
      name,
      'This can be changed, but not emptied.',
    ]),
  );

/** What nobody has entered is not sent: it is no limit of 0. */
export const workProfileBody = (form: WorkProfileForm): Partial<WorkProfile> =>
  Object.fromEntries(
    Object.entries({ ...form, grade: form.grade.trim() }).filter(([, value]) => value !== ''),
  );

/** "OT / Scrub Trained" is "ot_scrub_trained". */
export const competencyCode = (label: string): string =>
  label
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '_')
    .replace(/^_+|_+$/g, '')
    .slice(0, 48);

interface NewCompetency {
  label: string;
  requiresRenewal: boolean;
  expiresAt: string;
}

/** Gives somebody a competency, which joins the catalogue where that does not have it yet. */
export async function addCompetency(
  staffId: string,
  { label, requiresRenewal, expiresAt }: NewCompetency,
  held: readonly Competency[],
): Promise<void> {
  const wanted = label.trim();
  const isIt = (each: Competency) => each.label.toLowerCase() === wanted.toLowerCase();
  const known = (await rosterService.getCompetencies()).find(isIt);
  const made =
    known ??
    (await rosterService.createCompetency({ code: competencyCode(wanted), label: wanted, requiresRenewal }));
  // A server that only says yes has made it all the same.
  const competencyId = made._id || (await rosterService.getCompetencies()).find(isIt)?._id;
  if (!competencyId)
    throw new Error('The competency could not be found after it was made. Please try again.');
  // Granted again, it is renewed.
  if (!expiresAt && held.some(each => each.competencyId === competencyId))
    throw new Error('They have this competency already. To renew it, enter until when they are certified.');
  await rosterService.grantCompetency(staffId, { competencyId, ...(expiresAt && { expiresAt }) });
}

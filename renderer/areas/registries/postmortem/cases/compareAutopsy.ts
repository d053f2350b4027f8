import { causesOfAutopsy, readCauses } from '#core/clinical/causeOfDeath';
import type { PostmortemCase } from '../../services/postmortem';

export interface ComparedField {
  label: string;
  /** On the death record. */
  from: string;
  /** As the autopsy has found. */
  to: string;
  isChanged: boolean;
}

/**
 * What would change on the death record. Where the first cause of its chain is that of the autopsy, the autopsy confirms it,
 * and what led to it stays.
 */
export function compareAutopsyWithDeathRecord(found: PostmortemCase): ComparedField[] {
  const { causeOfDeath, causeOfDeathIcdCode, mannerOfDeath } = found.deathRecord;
  const row = (label: string, from: string, to: string): ComparedField => ({
    label,
    from,
    to,
    isChanged: from.trim() !== to.trim(),
  });
  const [first = ''] = readCauses(causeOfDeath).chain;
  // A cause that is confirmed without a code keeps the one that it has.
  const isConfirmed = first.trim() === found.primaryCauseOfDeath.trim();
  const code = found.primaryCauseIcdCode || (isConfirmed ? causeOfDeathIcdCode : '');
  return [
    {
      label: 'Cause of death',
      from: causeOfDeath,
      to: isConfirmed ? found.primaryCauseOfDeath : causesOfAutopsy(found),
      isChanged: !isConfirmed,
    },
    row('ICD-10 code', causeOfDeathIcdCode, code),
    row('Manner of death', mannerOfDeath, found.mannerOfDeath || mannerOfDeath),
  ];
}

export const differsFromRecord = (found: PostmortemCase): boolean =>
  compareAutopsyWithDeathRecord(found).some(({ isChanged }) => isChanged);

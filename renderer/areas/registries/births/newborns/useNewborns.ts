import { withoutEnding } from '#areas/inpatient/services/endingStays';
import type { NicuAdmission } from '#areas/inpatient/services/nicuRules';
import { withWaitingReadings } from '#areas/inpatient/shared/newborn';
import { waitingWrites } from '#core/http/waitingWrites';
import { readAllPages } from '#core/kit/allPages';
import { useLoaded } from '#ui/data/useLoaded';
import { registryService } from '../../services/registryService';
import type { BirthScope } from '../birthRights';
import { presentStays } from './newbornRules';

/** Babies who were admitted here and whom the server does not know of yet. */
async function waitingAdmissions(): Promise<NicuAdmission[]> {
  const { changes } = await waitingWrites();
  return changes
    .filter(({ collection, kind, refused }) => collection === 'nicu-admissions' && kind === 'new' && !refused)
    .map(({ fields }) => ({ ...fields, status: 'active' }));
}

/** Every baby in the newborn unit: one who is there for long must not fall off the end of a page. */
export const useNewborns = (scope: BirthScope, when = true) =>
  useLoaded({
    when,
    choice: [scope],
    load: async signal => {
      const { rows } = await readAllPages<NicuAdmission>((page, limit) =>
        registryService.listNicuAdmissions(
          { filter: 'active', page, limit, scope: scope === 'mine' ? 'mine' : undefined },
          signal,
        ),
      );
      const known = await withoutEnding<NicuAdmission>('nicu-admissions', rows);
      return presentStays(await withWaitingReadings([...(await waitingAdmissions()), ...known]));
    },
    changes: ['nicu-admissions', 'nicu-vitals', 'beds', 'births', 'deaths'],
  });
export type Newborns = ReturnType<typeof useNewborns>;

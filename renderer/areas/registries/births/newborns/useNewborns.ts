/*
 * Gathers the active newborn stays of a scope into one list. The pages from the server are read to
 * the end and passed through withoutEnding, then the waiting admissions are put in front.
 * withWaitingReadings goes over the joined list, so both kinds pass through it, before
 * presentStays sifts the result.
 */
import { withoutEnding } from '#areas/inpatient/services/endingStays';
import type { NicuAdmission } from '#areas/inpatient/services/nicuAdmission';
import { withWaitingReadings } from '#areas/inpatient/shared/newborn';
import { readAllPages } from '#core/kit/allPages';
import { useLoaded } from '#ui/data/useLoaded';
import type { BirthScope } from '../../services/birthRights';
import { registryService } from '../../services/registryService';
import { waitingAdmissions } from '../../services/unsentStays';
import { presentStays } from './newbornRules';

/** Every baby in the newborn unit: one who is there for long must not fall off the end of a page. */
export const useNewborns = (scope: BirthScope, when = true) =>
  useLoaded({
    when,
    choice: [scope],
    load: async signal => {
      // Any scope other than "mine" goes out as undefined.
      const { rows } = await readAllPages<NicuAdmission>((page, limit) =>
        registryService.listNicuAdmissions(
          { filter: 'active', page, limit, scope: scope === 'mine' ? 'mine' : undefined },
          signal,
        ),
      );
      const known = await withoutEnding('nicu-admissions', rows);
      return presentStays(await withWaitingReadings([...(await waitingAdmissions()), ...known]));
    },
    changes: ['nicu-admissions', 'nicu-vitals', 'beds', 'births', 'deaths', 'patients'],
  });
/**
 * The whole loaded value, with its error and reload, not just the stays.
 */
export type Newborns = ReturnType<typeof useNewborns>;

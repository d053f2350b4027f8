import { type CohortDefinition, questionOf } from '#areas/research/services/cohortCriteria';
import { refuse } from '#servers/kit/answers';
import type { Call } from '#servers/kit/routes';
import type { Fields, Row } from '#servers/kit/table';
import { countCohort, countsShown, roughly } from './cohort';
import { log, may, newestCriteria, settingsOf, type Trial } from './unit';

/** What a trial asks, where it may ask in this scope. */
export function needFeasible(call: Call, trial: Trial, scope: string): CohortDefinition {
  const criteria = newestCriteria(trial);
  if (!criteria) refuse(409, 'Save criteria for this trial first', { code: 'NO_CRITERIA' });
  if (scope !== 'facility' && !settingsOf(call).dataSharingAgreementRef)
    refuse(409, 'Record the data sharing agreement in Research settings before asking other sites', {
      code: 'NO_AGREEMENT',
    });
  return criteria.definition;
}

interface Site {
  site: Row;
  /** The same call as this site's server would answer it. */
  there: Call;
  matches: readonly Row[];
}

/** Who fits a trial at this hospital and at those of the scope that answer such questions; each notes that it was asked. */
export function sitesOf(
  call: Call,
  trial: Trial,
  scope: string,
): { sites: Site[]; others: Row[]; isExact: boolean; question: string } {
  const definition = needFeasible(call, trial, scope);
  // Who may read the candidates here knows nobody at other sites.
  const isExact =
    newestCriteria(trial)?.status === 'approved' || (scope === 'facility' && may(call, 'readCandidates'));
  const facilities = call.table('facilities');
  const home = facilities.need(call.facilityId);
  const others = facilities
    .all()
    .filter(
      each =>
        each._id !== home._id &&
        each.organizationType === 'hospital' &&
        each.countryCode === home.countryCode,
    )
    .filter(each => scope === 'national' || (scope === 'region' && each.regionCode === home.regionCode));
  const answers = ({ _id }: Row) => {
    const { answerRegionQueries, answerNationalQueries } = settingsOf(call, _id);
    return scope === 'region' ? answerRegionQueries : answerNationalQueries;
  };
  const sites = [home, ...others.filter(answers)].map(site => {
    const there = Object.create(call, { facilityId: { value: site._id } }) as Call;
    log(there, 'network_query', { studyId: trial._id, detail: scope });
    return { site, there, matches: countCohort(there, definition, trial._id).matches };
  });
  return { sites, others, isExact, question: questionOf(definition) };
}

/** Sums over sites. With one small site, the exact sum would tell its number. */
export function sumsShown(
  threshold: number,
  isExact: boolean,
  question: string,
): (groups: readonly (readonly Row[])[]) => Fields & { display: string } {
  const shown = countsShown(threshold);
  return groups => {
    // Every figure is rounded then, and nothing says whether a site is a small one.
    if (!isExact)
      return { display: String(roughly(threshold, question)(groups.flat()).display), rounded: false };
    const counts = groups.map(({ length }) => length);
    const total = counts.reduce((sum, count) => sum + count, 0);
    const rounded = counts.some(count => count > 0 && count < threshold);
    if (!rounded) return { display: String(shown(total).display), rounded };
    const display =
      total < threshold ? `Fewer than ${threshold}` : `About ${Math.round(total / threshold) * threshold}`;
    return { display, rounded };
  };
}

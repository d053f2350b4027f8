import { paged } from '#servers/kit/query';
import { holdsTyped } from '#servers/kit/searchText';
import { freshnessOf } from '#servers/shared/surveillance/figures';
import { surveillance } from '#servers/shared/surveillance/routes';
import { facilitiesOf } from '#servers/shared/surveillance/scope';

function ago(moment: string): string {
  const hours = Math.max(0, Math.floor((Date.now() - Date.parse(moment)) / 3_600_000));
  if (hours < 1) return 'within the hour';
  if (hours < 48) return `${hours} h ago`;
  return `${Math.floor(hours / 24)} days ago`;
}

/** Who has reported, and when. */
export default surveillance(serve => {
  serve('getFacilityFreshness', call => {
    const { status = '', search = '' } = call.query;
    const inArea = facilitiesOf(call);
    const count = (state: string) => inArea.filter(each => freshnessOf(each) === state).length;
    const summary = { fresh: count('fresh'), stale: count('stale'), offline: count('offline') };
    const rows = inArea
      .filter(each => (!status || freshnessOf(each) === status) && holdsTyped(each.name, search))
      .sort((a, b) => b.lastSubmittedAt.localeCompare(a.lastSubmittedAt))
      .map(({ _id, name, facilityType, regionCode, districtCode, lastSubmittedAt }) => ({
        _id,
        status: freshnessOf({ lastSubmittedAt }),
        facilityId: _id,
        facilityName: name,
        facilityType,
        regionCode,
        districtCode,
        lastSubmittedAt,
        lastSubmittedAgo: ago(lastSubmittedAt),
      }));
    return paged(rows, call.query, { more: { summary: { ...summary, total: inArea.length } } });
  });
});

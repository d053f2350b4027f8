import { paged } from '#servers/kit/query';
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
    const rows = facilitiesOf(call)
      .filter(
        each =>
          (!status || freshnessOf(each) === status) &&
          each.name.toLowerCase().includes(search.trim().toLowerCase()),
      )
      .sort((a, b) => b.lastSubmittedAt.localeCompare(a.lastSubmittedAt))
      .map(({ _id, name, facilityType, regionCode, districtCode, lastSubmittedAt }) => ({
        _id,
        facilityId: _id,
        facilityName: name,
        facilityType,
        regionCode,
        districtCode,
        lastSubmittedAt,
        lastSubmittedAgo: ago(lastSubmittedAt),
      }));
    return paged(rows, call.query);
  });
});

/*
 * Answers where a patient can be referred to, how far that is, and what the levels of two
 * facilities mean for the route between them. destinationsFor joins these parts: it starts from
 * the caller's own place and gives each other place its routing, direction and distance. Nothing
 * is stored here; the answers are read anew from the tables of the call. Other code uses single
 * lookups, such as departmentsOf for the departments of one place.
 */
import { refuse } from '#servers/kit/answers';
import type { Call } from '#servers/kit/routes';
import type { Fields } from '#servers/kit/table';
import type { NetworkPlace } from '#servers/sample/network';
import type { Department } from '#servers/sample/places';
import type { Scheme } from '../levels';

export const placesOf = (call: Call) => call.table<NetworkPlace>('referral-network');

export const placeOf = (call: Call, id: unknown): NetworkPlace =>
  placesOf(call).get(id) ?? refuse(404, 'There is no such facility');

/**
 * Schemes are searched in the order of the table, and the first level with this canonicalTier
 * gives the label.
 */
const levelLabel = (call: Call, tier: number | undefined) =>
  call
    .table<Scheme>('level-schemes')
    .all()
    .flatMap(each => each.levels)
    .find(each => each.canonicalTier === tier)?.label;

/** As the crow flies. */
function kilometres(one: NetworkPlace, other: NetworkPlace): number {
  const rad = (degrees: number) => (degrees * Math.PI) / 180;
  const [lat, lon] = [rad(other.latitude - one.latitude), rad(other.longitude - one.longitude)];
  // The haversine formula on a sphere with a radius of 6371 km, rounded to a tenth: one degree of
  // latitude alone gives 111.2.
  const a =
    Math.sin(lat / 2) ** 2 +
    Math.cos(rad(one.latitude)) * Math.cos(rad(other.latitude)) * Math.sin(lon / 2) ** 2;
  return Math.round(2 * 6371 * Math.asin(Math.sqrt(a)) * 10) / 10;
}

export const directionOf = (from?: number, to?: number): string =>
  from === undefined || to === undefined ? 'unknown' : to > from ? 'up' : to < from ? 'down' : 'lateral';

interface Route {
  effect?: 'block' | 'allow_with_reason' | 'warn';
  message?: string;
}

/** Patients go up level by level; in an emergency to whoever can help. */
export function routeTo(from: NetworkPlace, to: NetworkPlace, priority: unknown): Route {
  // A place without a tier counts as level 4, so two such places get the warning about equal
  // levels.
  const [own = 4, target = 4] = [from.tier, to.tier];
  if (priority === 'emergency' || target < own) return {};
  // Has to stand before the test for skipped levels, which a step from 4 to 7 would meet as well.
  // From 5 to 7 is not blocked but asks for a reason, since it skips 6.
  if (target === 7 && own < 5)
    return {
      effect: 'block',
      message: `${to.name} takes patients from level 5 and above. Refer to a provincial hospital first.`,
    };
  if (target - own > 1)
    return { effect: 'allow_with_reason', message: `This skips level ${own + 1}: give the reason.` };
  if (target === own) return { effect: 'warn', message: 'It has the same level as your facility.' };
  return {};
}

const TAKES_REFERRALS = 3;

export function destinationsFor(call: Call): Fields[] {
  const { q = '', priority } = call.query;
  const from = placeOf(call, call.facilityId);
  const pinned = call
    .table('preferred-destinations')
    .by('facilityId', call.facilityId)
    .map(each => each.toFacilityId);
  // Blocked places stay in the list and carry their routing with them. Pinned places come first,
  // then the nearest; an empty q matches every name.
  return placesOf(call)
    .all()
    .filter(each => each._id !== from._id && each.name.toLowerCase().includes(q.trim().toLowerCase()))
    .map(to => ({
      id: to._id,
      name: to.name,
      preferred: pinned.includes(to._id),
      routing: routeTo(from, to, priority),
      receivesReferrals: (to.tier ?? 4) >= TAKES_REFERRALS,
      levelLabel: to.tierEstimated ? undefined : levelLabel(call, to.tier),
      tier: to.tier,
      tierEstimated: to.tierEstimated,
      direction: directionOf(from.tier, to.tier),
      distanceKm: kilometres(from, to),
    }))
    .sort((a, b) => Number(b.preferred) - Number(a.preferred) || a.distanceKm - b.distanceKm);
}

export const shownLevel = (call: Call, place: NetworkPlace) => ({
  levelLabel: place.tierEstimated ? undefined : levelLabel(call, place.tier),
  tier: place.tier,
});

/** Where the directory knows only names, they serve as identifiers too. */
export function departmentsOf(call: Call, facilityId: string): Fields[] {
  const own = call
    .table<Department>('departments')
    .by('facilityId', facilityId)
    .filter(each => each.status === 'active' && each.careSetting !== 'Diagnostic & Support')
    .map(({ _id, name, code, confidential }) => ({ _id, id: _id, name, templateCode: code, confidential }));
  // The names of the directory serve only where the filter leaves no department.
  if (own.length > 0) return own;
  const names = placesOf(call).get(facilityId)?.departmentNames ?? [];
  return names.map(name => ({ _id: `${facilityId} ${name}`, id: `${facilityId} ${name}`, name }));
}

/*
 * Works out what a burn map means: the burned percent of the body, the reasons for referral and
 * the fluids of the first day. computeTbsa comes first, since the referral flags need its
 * partial-thickness total and the fluid plan needs a burned percent. Nothing is stored; apart from
 * the default for the current time, results depend only on the arguments.
 */
import { timeNow } from '#core/kit/dates';
import type { BurnRegion, BurnTotals, FluidPlan, ReferralFlag } from './bodyMap';
import { AGE_BANDS, bodyRegion, REGION_PERCENT_BY_AGE } from './bodyRegions';

const HOUR = 3_600_000;
const oneDecimal = (value: number) => Math.round(value * 10) / 10;

/** Percent of the body surface that a region covers at that age; an unknown region covers none. */
export function regionPercent(regionId: string, band: string | null | undefined): number {
  const region = bodyRegion(regionId);
  if (!region) return 0;
  // Without a band the adult column is used. For age_5 the column is 2, so left_thigh_front gives
  // 8 × 0.5 = 4 percent.
  const column = AGE_BANDS.findIndex(each => each.value === (band ?? 'adult'));
  return REGION_PERCENT_BY_AGE[region.part][Math.max(0, column)]! * region.share;
}

/** The burned share of the body surface, rounded only after adding up. */
export function computeTbsa(regions: readonly BurnRegion[], band: string | null | undefined): BurnTotals {
  const sumOf = (counts: (depth: string) => boolean) =>
    regions
      .filter(each => counts(each.depth))
      .reduce((sum, each) => sum + regionPercent(each.regionId, band) * each.fraction, 0);
  // Left unrounded until the end. An adult with one hand front deep partial and the other full has
  // 1.25 each: both parts show 1.3, yet the total is 2.5, not 2.6.
  const full = sumOf(depth => depth === 'full');
  const superficial = sumOf(depth => depth === 'superficial');
  // Takes every depth that is neither full nor superficial, so no entry drops out of the sums.
  const partial = sumOf(depth => depth !== 'full' && depth !== 'superficial');
  return {
    tbsaPercent: oneDecimal(partial + full),
    partialThicknessPercent: oneDecimal(partial),
    fullThicknessPercent: oneDecimal(full),
    superficialPercent: oneDecimal(superficial),
  };
}

const SPECIAL_PARTS = ['hand', 'foot', 'genitalia'];

/**
 * The face is matched by its id because the back of the head shares the part "head" but does not
 * count.
 */
const isSpecial = ({ regionId, depth }: BurnRegion) =>
  depth !== 'superficial' &&
  (regionId === 'head_front' || SPECIAL_PARTS.includes(bodyRegion(regionId)?.part ?? ''));

/** Why a burn unit should see the patient. */
export function burnReferralFlags(
  regions: readonly BurnRegion[],
  totals: Pick<BurnTotals, 'partialThicknessPercent'>,
): ReferralFlag[] {
  const flags: ReferralFlag[] = [];
  const add = (code: string, message: string, found: BurnRegion[]) => {
    // No regions, no flag.
    if (found.length > 0) flags.push({ code, message, regionIds: found.map(each => each.regionId) });
  };
  const partial = totals.partialThicknessPercent;
  // Strictly above 10 and on the rounded figure: 10.04 arrives as 10 and raises nothing.
  if (partial > 10) {
    const message = `Partial-thickness burns cover ${partial}% TBSA (over 10%).`;
    flags.push({ code: 'partial_thickness_over_10', message });
  }
  add(
    'full_thickness',
    'Full-thickness burn present.',
    regions.filter(each => each.depth === 'full'),
  );
  add('special_area', 'Burn involves the face, hands, feet or genitalia.', regions.filter(isSpecial));
  return flags;
}

/** From which burned area on fluids are needed. */
export const fluidThreshold = (child: boolean): number => (child ? 10 : 20);

/** Everybody who is known to be no adult. */
export const isChildBand = (band: string | null | undefined): boolean => Boolean(band) && band !== 'adult';

/** Fluids for the first 24 hours: 4 mL for each kg and percent burned, half of it in the first eight. */
export function parklandPlan(
  tbsaPercent: number | null | undefined,
  weightKg: number | null | undefined,
  burnTime: string | number | Date | null | undefined,
  band: string | null | undefined,
  now: string | number | Date = timeNow().getTime(),
): FluidPlan | null {
  const burned = burnTime ? new Date(burnTime).getTime() : Number.NaN;
  // Zero, negative or missing values and an unreadable time give no plan at all, rather than one
  // full of zeros.
  if (!tbsaPercent || !weightKg || !(tbsaPercent > 0) || !(weightKg > 0) || Number.isNaN(burned)) return null;
  const child = isChildBand(band);
  // With 70 kg and 20 percent: 5600 mL, half of it 2800, so 350 mL an hour for eight hours and
  // then 175 for sixteen. Two hours after the burn the catch-up rate is 2800 / 6, rounded to 467.
  const total = 4 * weightKg * tbsaPercent;
  const half = total / 2;
  // A burn time in the future counts as 0 hours, for which there is no catch-up rate.
  const hours = Math.max(0, (new Date(now).getTime() - burned) / HOUR);
  return {
    indicated: tbsaPercent >= fluidThreshold(child),
    totalMl: Math.round(total),
    first8hMl: Math.round(half),
    next16hMl: Math.round(half),
    first8hRateMlPerHour: Math.round(half / 8),
    next16hRateMlPerHour: Math.round(half / 16),
    first8hEndsAt: new Date(burned + 8 * HOUR).toISOString(),
    hoursSinceBurn: oneDecimal(hours),
    catchUpRateMlPerHour: hours > 0 && hours < 8 ? Math.round(half / (8 - hours)) : null,
    child,
  };
}

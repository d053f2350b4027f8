import type { AgeBand, BodyView, BurnDepth } from './bodyRegions';

/** One burned region of a burn map; a map has at most one entry a region. */
export interface BurnRegion {
  regionId: string;
  depth: BurnDepth;
  /** How much of the region is burned, from a quarter to 1. */
  fraction: number;
}

/** A numbered mark on the figure. */
export interface BodyMark {
  /** The server's; begins with "tmp-" until the mark is saved. */
  id: string;
  view: BodyView;
  regionId: string;
  /** Where on the figure of its view, as parts of its width and height from 0 to 1. */
  x: number;
  y: number;
  type: string;
  lengthCm?: number | string | null;
  widthCm?: number | string | null;
  notes?: string | null;
  photoIds?: string[];
}

/** Fluids for the first day after a burn, by the Parkland formula. */
export interface FluidPlan {
  indicated: boolean;
  totalMl: number;
  first8hMl: number;
  next16hMl: number;
  first8hRateMlPerHour: number;
  next16hRateMlPerHour: number;
  first8hEndsAt: string;
  hoursSinceBurn: number;
  /** For who got no fluids yet: what is left of the first eight hours must do; null outside of them. */
  catchUpRateMlPerHour: number | null;
  child: boolean;
  notes?: string[];
}

/** A reason to ask a burn unit. */
export interface ReferralFlag {
  code: string;
  message: string;
  regionIds?: string[];
}

export interface BurnBreakdown {
  partialThicknessPercent: number;
  fullThicknessPercent: number;
  superficialPercent: number;
}

export interface BurnTotals extends BurnBreakdown {
  /** Burned part of the body surface; superficial burns don't count. */
  tbsaPercent: number;
}

export type BodyMapKind = 'injury' | 'burn' | 'surgical';

/** An operation as a surgical map names it. */
export interface LinkedBooking {
  id?: string;
  _id?: string;
  procedureName?: string | null;
  procedureNameSnapshot?: string | null;
  scheduledStart?: string | null;
  status?: string | null;
}

/** One version of a body map as the server keeps it: a change makes a new version. */
export interface BodyMap {
  id: string;
  kind: BodyMapKind;
  marks?: BodyMark[] | null;
  burnRegions?: BurnRegion[] | null;
  notes?: string | null;
  /** Stored only when no date of birth was known. */
  ageGroup?: AgeBand | null;
  burnTime?: string | null;
  weightKg?: number | null;
  tbsaPercent?: number | null;
  tbsaBreakdown?: BurnBreakdown | null;
  fluidPlan?: FluidPlan | null;
  referralFlags?: ReferralFlag[] | null;
  /** The version that this one replaced. */
  supersedesId?: string | null;
  isLatest?: boolean;
  recordedAt: string;
  recordedByName?: string | null;
  recordedByRole?: string | null;
  encounterType?: string | null;
  encounterId?: string | null;
  theatreBookingId?: string | null;
  theatreBooking?: LinkedBooking | null;
  facilityId?: string | null;
}

import type { Fields } from '#core/kit/answers';

/** "block" refuses, "allow_with_reason" asks why a level is skipped, "warn" only tells. */
export type RoutingEffect = 'block' | 'allow_with_reason' | 'warn';

/** A facility of the network that a patient can be sent to. */
export interface DestinationEntry extends Fields {
  id: string;
  name: string;
  preferred?: boolean;
  /** Absent where the rules allow it plainly. */
  routing?: { effect?: RoutingEffect; message?: string };
  /** False where it takes no referrals at its level. */
  receivesReferrals?: boolean;
  levelLabel?: string;
  tier?: number;
  /** The level is only guessed from the kind of facility. */
  tierEstimated?: boolean;
  direction?: string;
  distanceKm?: number;
}

export interface DestinationQuery {
  patientId?: string;
  priority?: string;
  /** Name, place or level. */
  q?: string;
}

export interface Destinations {
  /** Whether the rules refuse a blocked destination, or only record it. */
  enforcing: boolean;
  destinations: DestinationEntry[];
}

/** The server's judgement of the way to one facility. */
export interface RoutePreview extends Fields {
  direction?: string;
  effect?: RoutingEffect;
  /** The way skips a level: that needs a reason. */
  reasonRequired?: boolean;
  pathway?: string;
  tierEstimated?: boolean;
  message?: string;
  enforcing?: boolean;
}

/** A pinned facility. */
export interface PreferredDestination extends Fields {
  id: string;
  toFacilityId: string;
  specialtyCode?: string;
}

export interface PreferredDestinations {
  /** Whether this person may pin for the facility. */
  canPin: boolean;
  preferred: PreferredDestination[];
}

/** A facility outside the network. */
export interface OutsideFacilityEntry extends Fields {
  id: string;
  name: string;
  /** "private" for one of the facility's own list. */
  kind?: string;
  isOverseas?: boolean;
  countryCode?: string;
  estimatedTier?: number;
  specialties?: string[];
}

export interface ReferralClinician extends Fields {
  id?: string;
  userId?: string;
  name?: string;
  firstName?: string;
  lastName?: string;
  department?: string;
  departmentId?: string;
}

export interface ReceivingDepartment extends Fields {
  _id?: string;
  id?: string;
  name?: string;
  departmentName?: string;
  templateCode?: string;
  /** It keeps its patients to itself: what is written to it stays nowhere on this device. */
  confidential?: boolean;
}

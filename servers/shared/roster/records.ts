import type { Row } from '#servers/kit/table';

/** One of the facility's shift times. */
export interface ShiftTime {
  code: string;
  label: string;
  startTime: string;
  endTime: string;
  isNight: boolean;
  timezone?: string;
  colour?: string;
  sortOrder?: number;
  /** Offered to nobody any more; rosters that have it keep it. */
  isRetired?: boolean;
  facilityId: string;
}

export type UnitType = 'ward' | 'theatre' | 'department';
export interface Unit {
  unitId: string;
  unitType: UnitType;
}

export interface Need extends Unit {
  shiftDefinitionId: string;
  roleRequired: string;
  requiredCount: number;
  /** any, weekday, weekend or holiday */
  dayType: string;
  facilityId: string;
}

export interface Period extends Unit {
  name?: string;
  startDate: string;
  endDate: string;
  requestCutoffAt?: string;
  /** draft, review, published or closed */
  status: string;
  /** When people last saw it, where it was taken back since. Empty: it was never published. */
  liveUntil?: string | null;
  facilityId: string;
}

export interface Violation {
  code: string;
  severity: 'blocking' | 'hard' | 'warning';
  message: string;
}

/** One place on a shift. Who is on it is named by the staff record. */
export interface Place extends Unit {
  rosterPeriodId: string;
  shiftDate: string;
  shiftStart: string;
  shiftEnd: string;
  shiftDefinitionId: string;
  /** The shift time as it was when the roster was made: a roster keeps it, whatever becomes of it. */
  shiftDefinition: Pick<
    ShiftTime,
    'code' | 'label' | 'startTime' | 'endTime' | 'isNight' | 'colour' | 'timezone'
  >;
  roleRequired: string;
  /** open, assigned, vacated or cancelled */
  status: string;
  assignedNurseId?: string | null;
  isSupernumerary?: boolean;
  /** Who or what decided, and why nobody is there. */
  explanation?: Record<string, unknown>;
  /** A manager put somebody there against a rule. */
  overrideReason?: string | null;
  notes?: string;
  facilityId: string;
  updatedAt?: string;
}

export interface Person {
  _id: string;
  userId: string;
  name: string;
  email?: string;
  employeeId?: string;
  role: string;
  title?: string;
  phone?: string;
  department?: string;
  departmentId: string;
  facilityId: string;
  facilityIds: string[];
  isActive?: boolean;
  [more: string]: unknown;
}

/** What became of somebody's place. One place has a row for each person who had it. */
export interface Attendance {
  slotId: string;
  staffId: string;
  clockInAt?: string | null;
  clockOutAt?: string | null;
  /** called_off, freed, no_show or excused; without one the clock tells. */
  outcome?: string | null;
  absenceType?: string;
  correctedBy?: string;
  handoverOverrideReason?: string;
  notes?: string;
  history?: { at: string; text: string; by?: string; reason?: string }[];
  facilityId: string;
}

export type PlaceRow = Place & Row;

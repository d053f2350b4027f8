/*
 * Gathers the calls by which a roster is planned: shift definitions and staffing needs, periods
 * and their places, repeating lines, and the weights of the automatic fill. Reads turn answers
 * into typed records through the readers of rosterRecords. Writes go out with `online`, and
 * several of them read the answer too, where the caller needs the new record or the outcome.
 * Changes to who holds a place can carry what the screen showed, so that a decision made on an
 * outdated view does not override a colleague's.
 */
import { asText, expectRecord, inside, recordOf, writtenRecord } from '#core/kit/answers';
import { rosters } from './rosterCalls';
import {
  candidateOf,
  generateResultOf,
  type LineCell,
  lineAssignmentOf,
  linePreviewOf,
  optimiserPreviewOf,
  optimiserWeightsOf,
  publishResultOf,
  type RosterShift,
  requirementOf,
  rosterLineOf,
  rosterPeriodOf,
  rosterShiftOf,
  shiftDefinitionOf,
  slotViolationsOf,
} from './rosterRecords';

export type UnitType = 'ward' | 'theatre' | 'department';
/**
 * The two belong together: an id is sent with the kind of unit that it stands for.
 */
interface Unit {
  unitId: string;
  unitType: UnitType;
}
interface DefinitionBody {
  code: string;
  label: string;
  startTime: string;
  endTime: string;
  isNight: boolean;
  timezone: string;
  sortOrder?: number;
  colour?: string;
}
/**
 * The last two are for a second attempt, after a rule has refused the first.
 */
interface Assignment {
  nurseId: string;
  override?: boolean;
  reason?: string;
}

/**
 * Serves two settings, the time zone and the automatic fill, and returns all four fields for both.
 * Whatever an answer lacks gets a harmless value: an empty time zone, false for the flags and
 * 'default' as the source. Callers read the field that they asked for.
 */
const setting = (answer: object) => {
  const { timezone, enabled, source, configured } = answer as Record<string, unknown>;
  return {
    timezone: typeof timezone === 'string' ? timezone : '',
    enabled: enabled === true,
    source: String(source ?? 'default'),
    configured: configured === true,
  };
};

type Shown = Pick<RosterShift, 'assignedStaffName'>;
/**
 * Pairs the name that was on the screen with its field in the slot. Somebody is compared by name
 * here, as that is what the planner saw. `as const` keeps the pair a tuple instead of a loose
 * array.
 */
const holderOf = ({ assignedStaffName }: Shown) => ({
  'on this shift': [assignedStaffName, 'assignedStaffName'] as const,
});

/** What those who plan a roster do: needs, periods, places, lines and the weights of the automatic fill. */
export const rosterPlanning = {
  getShiftDefinitions: async (signal?: AbortSignal) =>
    shiftDefinitionOf.list(await rosters.read('shiftDefinitions', [], {}, signal)),
  createShiftDefinition: (body: DefinitionBody) => rosters.online('addShiftDefinition', [], body),
  updateShiftDefinition: (id: string, body: DefinitionBody) =>
    rosters.online('changeShiftDefinition', [id], body),
  deleteShiftDefinition: (id: string) => rosters.online('removeShiftDefinition', [id]),
  // Only the unit's id is taken from the argument, so further fields of a wider object do not slip
  // into the query. Periods and templates do the same.
  getRequirements: async ({ unitId }: { unitId: string }, signal?: AbortSignal) =>
    requirementOf.list(await rosters.read('requirements', [], { unitId }, signal)),
  createRequirement: (
    body: Unit & {
      shiftDefinitionId: string;
      roleRequired: string;
      requiredCount: number;
      dayType: string;
    },
  ) => rosters.online('addRequirement', [], body),
  // The count is all that this body can change; unit, shift, role and day type are set when the
  // need is created.
  updateRequirement: (id: string, body: { requiredCount: number }) =>
    rosters.online('changeRequirement', [id], body),
  deleteRequirement: (id: string) => rosters.online('removeRequirement', [id]),
  getFacilityTimezone: async (query: { facilityId?: string } = {}, signal?: AbortSignal) =>
    setting(expectRecord(await rosters.read('timezone', [], query, signal))),
  setFacilityTimezone: (timezone: string, facilityId: string) =>
    rosters.online('setTimezone', [], { timezone, facilityId }),
  getAutoAssign: async (query: { facilityId?: string } = {}, signal?: AbortSignal) =>
    setting(expectRecord(await rosters.read('autoAssign', [], query, signal))),
  // The switch is set for one named facility, though reading it works without naming any.
  setAutoAssign: (enabled: boolean, facilityId: string) =>
    rosters.online('setAutoAssign', [], { enabled, facilityId }),

  getPeriods: async ({ unitId }: { unitId: string }, signal?: AbortSignal) =>
    rosterPeriodOf.list(await rosters.read('periods', [], { unitId }, signal)),
  // Returns the period as read from the answer, so the caller has its id for generating and
  // publishing.
  createPeriod: async (
    body: Unit & { startDate: string; endDate: string; name?: string; requestCutoffAt?: string },
  ) => rosterPeriodOf.written(await rosters.online('addPeriod', [], body)),
  generate: async (periodId: string) =>
    generateResultOf(writtenRecord(await rosters.online('generate', [periodId]))),
  /** Refused with `gaps` and `shortfall` while somebody is missing, unless `allowGaps` says that they were seen. */
  publish: async (periodId: string, { allowGaps }: { allowGaps: boolean }) =>
    publishResultOf(writtenRecord(await rosters.online('publish', [periodId], { allowGaps }))),
  changeStatus: (periodId: string, body: { status: string; reason?: string }) =>
    rosters.online('changePeriodStatus', [periodId], body),
  // The places of one period, whereas getSlots goes by unit and days and covers published rosters
  // only.
  getPeriodSlots: async (periodId: string, signal?: AbortSignal) =>
    rosterShiftOf.list(await rosters.read('periodSlots', [periodId], {}, signal)),
  getPeriodViolations: async (periodId: string, signal?: AbortSignal) =>
    slotViolationsOf.list(await rosters.read('periodViolations', [periodId], {}, signal)),
  // The path holds the period's id and not that of a place, and the operation is stated as a
  // create.
  addSlot: async (
    periodId: string,
    body: { shiftDate: string; shiftDefinitionId: string; roleRequired: string; notes?: string },
  ) => rosterShiftOf.written(await rosters.online('addSlot', [periodId], body, { operation: 'create' })),

  /** A unit's places of published rosters. */
  getSlots: async (
    query: { unitId: string; from: string; to: string; limit?: number },
    signal?: AbortSignal,
  ) => rosterShiftOf.list(await rosters.read('slots', [], query, signal)),
  // Reads the same route that the decisions below compare with, and gives one shift instead of a
  // list.
  getSlot: async (slotId: string, signal?: AbortSignal) =>
    rosterShiftOf.one(await rosters.readNow('slot', [slotId], {}, signal)),
  getCandidates: async (slotId: string, signal?: AbortSignal) =>
    candidateOf.list(await rosters.readNow('candidates', [slotId], {}, signal)),
  /**
   * Refused with ROSTER_RULE_VIOLATION where it breaks a rule: then again with `override` and a `reason`. `shown` is
   * the place as it was on the screen, so that nobody who got it meanwhile loses it. Answers what is left to do.
   */
  assignSlot: async (slotId: string, body: Assignment, shown?: Shown): Promise<string[]> => {
    // `facts` tells who was on the place when the planner decided, and `done` the outcome wanted:
    // this nurse in assignedNurseId. The first goes by name, the second by id. Without `shown`
    // neither is sent along, and the assignment rests on no earlier view.
    const answer = await rosters.online('assign', [slotId], body, {
      decidedOn: shown && {
        read: rosters.addressOf('slot', [slotId]),
        facts: holderOf(shown),
        done: { person: [body.nurseId, 'assignedNurseId'] },
      },
    });
    const { warnings } = writtenRecord(answer);
    // Anything but a list counts as no warnings, so the caller can loop over the result without a
    // check.
    return Array.isArray(warnings) ? warnings.map(asText) : [];
  },
  /** Only whoever was `shown` on it comes off: a colleague may have given it to somebody else meanwhile. */
  vacateSlot: (slotId: string, body: { reason: string }, shown?: Shown) =>
    rosters.online('vacate', [slotId], body, {
      decidedOn: shown && { read: rosters.addressOf('slot', [slotId]), facts: holderOf(shown) },
    }),
  /** As for taking somebody off it. */
  cancelSlot: (slotId: string, body: { reason: string }, shown?: Shown) =>
    rosters.online('cancelSlot', [slotId], body, {
      decidedOn: shown && { read: rosters.addressOf('slot', [slotId]), facts: holderOf(shown) },
    }),
  offerShift: (slotId: string, body: object = {}) => rosters.online('offer', [slotId], body),

  getTemplates: async ({ unitId }: { unitId: string }, signal?: AbortSignal) =>
    rosterLineOf.list(await rosters.read('templates', [], { unitId }, signal)),
  // A line is stored whole: its pattern goes out complete, here and on every update, and not cell
  // by cell. The unit is given only at creation.
  createTemplate: (body: Unit & { name: string; cycleWeeks: number; pattern: readonly LineCell[] }) =>
    rosters.online('addTemplate', [], body),
  updateTemplate: (id: string, body: { name: string; cycleWeeks: number; pattern: readonly LineCell[] }) =>
    rosters.online('changeTemplate', [id], body),
  deleteTemplate: (id: string) => rosters.online('removeTemplate', [id]),
  // Shows what the lines would give for a period; it is a read and assigns nobody.
  previewTemplates: async (periodId: string, signal?: AbortSignal) =>
    linePreviewOf(inside(recordOf(await rosters.readNow('templatePreview', [periodId], {}, signal)))),
  getTemplateAssignments: async (templateId: string, signal?: AbortSignal) =>
    lineAssignmentOf.list(await rosters.read('templateMembers', [templateId], {}, signal)),
  // The template's id is split off for the path, so the body holds only the person and the anchor
  // date.
  assignToTemplate: ({ templateId, ...body }: { templateId: string; staffId: string; anchorDate: string }) =>
    rosters.online('addTemplateMember', [templateId], body, { operation: 'create' }),
  removeTemplateAssignment: (id: string) => rosters.online('removeTemplateMember', [id]),
  getOptimiserWeights: async (signal?: AbortSignal) =>
    optimiserWeightsOf(expectRecord(await rosters.read('weights', [], {}, signal))),
  // Sets one weight at a time: its key goes into the path, its value and the facility into the
  // body.
  setOptimiserWeight: (key: string, value: number, facilityId: string) =>
    rosters.online('setWeight', [key], { value, facilityId }),
  /** Runs the real fill and rolls it back. */
  previewOptimisation: async (periodId: string, signal?: AbortSignal) =>
    optimiserPreviewOf(inside(recordOf(await rosters.readNow('optimiserPreview', [periodId], {}, signal)))),
};

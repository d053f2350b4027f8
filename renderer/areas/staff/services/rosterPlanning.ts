import { inside, recordOf, writtenRecord } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import { act, ask, askNow, askOne, change, remove } from './rosterCalls';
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
import { rosterRoutes as at } from './rosterRoutes';

export type UnitType = 'ward' | 'theatre' | 'department';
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
interface Assignment {
  nurseId: string;
  override?: boolean;
  reason?: string;
}

const setting = (answer: object) => {
  const { timezone, enabled, source, configured } = answer as Record<string, unknown>;
  return {
    timezone: typeof timezone === 'string' ? timezone : '',
    enabled: enabled === true,
    source: String(source ?? 'default'),
    configured: configured === true,
  };
};

/** What those who plan a roster do: needs, periods, places, lines and the weights of the automatic fill. */
const slotPath = (slotId: string) => path`/rosters/slots/${slotId}`;
type Shown = Pick<RosterShift, 'assignedStaffName'>;
const holderOf = ({ assignedStaffName }: Shown) => ({
  'on this shift': [assignedStaffName, 'assignedStaffName'] as const,
});

export const rosterPlanning = {
  getShiftDefinitions: async (signal?: AbortSignal) =>
    shiftDefinitionOf.list(await ask(at.shiftDefinitions, [], {}, signal)),
  createShiftDefinition: (body: DefinitionBody) => act(at.shiftDefinitions, [], body),
  updateShiftDefinition: (id: string, body: DefinitionBody) => change(at.shiftDefinition, [id], body),
  deleteShiftDefinition: (id: string) => remove(at.shiftDefinition, id),
  getRequirements: async ({ unitId }: { unitId: string }, signal?: AbortSignal) =>
    requirementOf.list(await ask(at.requirements, [], { unitId }, signal)),
  createRequirement: (
    body: Unit & {
      shiftDefinitionId: string;
      roleRequired: string;
      requiredCount: number;
      dayType: string;
    },
  ) => act(at.requirements, [], body),
  updateRequirement: (id: string, body: { requiredCount: number }) => change(at.requirement, [id], body),
  deleteRequirement: (id: string) => remove(at.requirement, id),
  getFacilityTimezone: async (query: { facilityId?: string } = {}, signal?: AbortSignal) =>
    setting(await askOne(at.timezone, [], query, signal)),
  setFacilityTimezone: (timezone: string, facilityId: string) =>
    act(at.timezone, [], { timezone, facilityId }),
  getAutoAssign: async (query: { facilityId?: string } = {}, signal?: AbortSignal) =>
    setting(await askOne(at.autoAssign, [], query, signal)),
  setAutoAssign: (enabled: boolean, facilityId: string) => act(at.autoAssign, [], { enabled, facilityId }),

  getPeriods: async ({ unitId }: { unitId: string }, signal?: AbortSignal) =>
    rosterPeriodOf.list(await ask(at.periods, [], { unitId }, signal)),
  createPeriod: async (
    body: Unit & { startDate: string; endDate: string; name?: string; requestCutoffAt?: string },
  ) => rosterPeriodOf.written(await act(at.periods, [], body)),
  generate: async (periodId: string) => generateResultOf(writtenRecord(await act(at.generate, [periodId]))),
  /** Refused with `gaps` and `shortfall` while somebody is missing, unless `allowGaps` says that they were seen. */
  publish: async (periodId: string, { allowGaps }: { allowGaps: boolean }) =>
    publishResultOf(writtenRecord(await act(at.publish, [periodId], { allowGaps }))),
  changeStatus: (periodId: string, body: { status: string; reason?: string }) =>
    act(at.periodStatus, [periodId], body),
  getPeriodSlots: async (periodId: string, signal?: AbortSignal) =>
    rosterShiftOf.list(await ask(at.periodSlots, [periodId], {}, signal)),
  getPeriodViolations: async (periodId: string, signal?: AbortSignal) =>
    slotViolationsOf.list(await ask(at.periodViolations, [periodId], {}, signal)),
  addSlot: async (
    periodId: string,
    body: { shiftDate: string; shiftDefinitionId: string; roleRequired: string; notes?: string },
  ) => rosterShiftOf.written(await act(at.periodSlots, [periodId], body, { operation: 'create' })),

  /** A unit's places of published rosters. */
  getSlots: async (
    query: { unitId: string; from: string; to: string; limit?: number },
    signal?: AbortSignal,
  ) => rosterShiftOf.list(await ask(at.slots, [], query, signal)),
  getSlot: async (slotId: string, signal?: AbortSignal) =>
    rosterShiftOf.one(await askNow(at.slot, [slotId], {}, signal)),
  getCandidates: async (slotId: string, signal?: AbortSignal) =>
    candidateOf.list(await askNow(at.candidates, [slotId], {}, signal)),
  /**
   * Refused with ROSTER_RULE_VIOLATION where it breaks a rule: then again with `override` and a `reason`. `shown` is
   * the place as it was on the screen, so that nobody who got it meanwhile loses it.
   */
  assignSlot: (slotId: string, body: Assignment, shown?: Shown) =>
    act(at.assign, [slotId], body, {
      decidedOn: shown && {
        read: slotPath(slotId),
        facts: holderOf(shown),
        done: { person: [body.nurseId, 'assignedNurseId'] },
      },
    }),
  /** Only whoever was `shown` on it comes off: a colleague may have given it to somebody else meanwhile. */
  vacateSlot: (slotId: string, body: { reason: string }, shown?: Shown) =>
    act(at.vacate, [slotId], body, {
      decidedOn: shown && { read: slotPath(slotId), facts: holderOf(shown) },
    }),
  /** As for taking somebody off it. */
  cancelSlot: (slotId: string, body: { reason: string }, shown?: Shown) =>
    act(at.cancelSlot, [slotId], body, {
      decidedOn: shown && { read: slotPath(slotId), facts: holderOf(shown) },
    }),
  offerShift: (slotId: string, body: object = {}) => act(at.offer, [slotId], body),

  getTemplates: async ({ unitId }: { unitId: string }, signal?: AbortSignal) =>
    rosterLineOf.list(await ask(at.templates, [], { unitId }, signal)),
  createTemplate: (body: Unit & { name: string; cycleWeeks: number; pattern: readonly LineCell[] }) =>
    act(at.templates, [], body),
  updateTemplate: (id: string, body: { name: string; cycleWeeks: number; pattern: readonly LineCell[] }) =>
    change(at.template, [id], body),
  deleteTemplate: (id: string) => remove(at.template, id),
  previewTemplates: async (periodId: string, signal?: AbortSignal) =>
    linePreviewOf(inside(recordOf(await askNow(at.templatePreview, [periodId], {}, signal)))),
  getTemplateAssignments: async (templateId: string, signal?: AbortSignal) =>
    lineAssignmentOf.list(await ask(at.templateMembers, [templateId], {}, signal)),
  assignToTemplate: ({ templateId, ...body }: { templateId: string; staffId: string; anchorDate: string }) =>
    act(at.templateMembers, [templateId], body, { operation: 'create' }),
  removeTemplateAssignment: (id: string) => remove(at.templateMember, id),
  getOptimiserWeights: async (signal?: AbortSignal) =>
    optimiserWeightsOf(await askOne(at.weights, [], {}, signal)),
  setOptimiserWeight: (key: string, value: number, facilityId: string) =>
    act(at.weight, [key], { value, facilityId }),
  /** Runs the real fill and rolls it back. */
  previewOptimisation: async (periodId: string, signal?: AbortSignal) =>
    optimiserPreviewOf(inside(recordOf(await askNow(at.optimiserPreview, [periodId], {}, signal)))),
};

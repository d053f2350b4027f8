/*
 * Leads a treatment abroad from stage to stage, in a row stored under the referral's own id.
 * takeOverseasStep checks the step against the stored stage and the user, lets changesOf work out
 * the new fields, saves them, and only then records the event and sends notices. shownOverseas
 * lists the open steps through the same stepsFor, so what is offered and what is accepted follow
 * one rule.
 */
import { hasRole, isAdmin } from '#servers/kit/accounts';
import { refuse } from '#servers/kit/answers';
import type { Call } from '#servers/kit/routes';
import type { Fields, Row } from '#servers/kit/table';
import type { StaffMember } from '#servers/sample/staff';
import { type Case, now, tell } from './cases';
import { tellDeciders, tellOf } from './news';

/** Treatment abroad; its identifier is the referral's. */
export interface OverseasRow extends Row {
  readonly stage: string;
}

const STAGES: Record<string, string> = {
  committee: 'Committee',
  funding: 'Funding',
  coordination: 'Travel',
  abroad: 'Abroad',
  returned: 'Back home',
  declined: 'Declined',
};
/**
 * A stage without an entry, such as returned or declined, is an end. 'fund' stays open during
 * coordination, where it can be taken again without leaving that stage.
 */
const STEPS: Record<string, readonly string[]> = {
  committee: ['decide'],
  funding: ['fund'],
  coordination: ['coordinate', 'fund', 'depart'],
  abroad: ['return'],
};

export const overseasOf = (call: Call) => call.table<OverseasRow>('overseas-cases');

export function openOverseasCase(call: Call, row: Case): void {
  overseasOf(call).add({
    _id: row._id,
    stage: 'committee',
    destination: row.referredToFacilityName,
    destinationCountry: row.destinationCountry,
  });
  // Until sharing is approved stepsFor opens no step, so there is nothing to decide yet.
  if (row.status !== 'pending_share_approval') tellDeciders(call, row, 'Treatment abroad to decide');
}

/** The committee are the administrators of the referring facility; doctors arrange the rest. */
function stepsFor(call: Call, row: Case, stage: string): string[] {
  if (row.referredFromFacility !== call.facilityId || row.status === 'pending_share_approval') return [];
  return (STEPS[stage] ?? []).filter(step =>
    step === 'decide' || step === 'fund' ? isAdmin(call.user) : hasRole(call.user, ['doctor']),
  );
}

export const shownOverseas = (call: Call, row: Case, found: OverseasRow | undefined): Fields | null =>
  found
    ? { ...found, stageLabel: STAGES[found.stage], availableSteps: stepsFor(call, row, found.stage) }
    : null;

function changesOf(call: Call, found: OverseasRow, step: string, body: Fields): Fields {
  // Taken out so that funding and coordination don't store them with the rest; the notes still
  // reach the event.
  const { notes, decision, priorityCategory, ...fields } = body;
  switch (step) {
    case 'decide':
      if (decision !== 'approve' && !notes) refuse(422, 'Give the reason.');
      // A deferral leaves the case at 'committee', where 'decide' can be taken again.
      return {
        committeeDecision: decision,
        committeeDecidedAt: now(),
        committeeNotes: notes,
        priorityCategory,
        stage: decision === 'approve' ? 'funding' : decision === 'decline' ? 'declined' : 'committee',
      };
    case 'fund':
      return { ...fields, stage: 'coordination' };
    case 'coordinate': {
      const coordinator = call.table<StaffMember>('staff').first('userId', fields.coordinatorUserId);
      const isNobody = fields.coordinatorUserId === null;
      // The name is written only when the id finds somebody or is null, which clears it.
      return { ...fields, ...((coordinator || isNobody) && { coordinatorName: coordinator?.name ?? null }) };
    }
    case 'depart':
      // Reads the stored case and not the body, so both must have been saved before this step.
      if (!found.coordinatorUserId || !found.passportReady)
        refuse(422, 'A coordinator and the passport are needed before the patient travels.');
      return { departedAt: fields.departedAt ?? now(), stage: 'abroad' };
    // Only 'return' gets here: takeOverseasStep has refused steps that STEPS doesn't name.
    default:
      return { returnedAt: fields.returnedAt ?? now(), returnNotes: notes, stage: 'returned' };
  }
}

const DECIDED: Record<string, string> = {
  approve: 'Treatment abroad approved',
  defer: 'The committee needs more about a treatment abroad',
  decline: 'Treatment abroad declined',
};

export function takeOverseasStep(call: Call, row: Case, step: string): Fields | null {
  const found = overseasOf(call).need(row._id);
  if (!stepsFor(call, row, found.stage).includes(step)) refuse(422, 'This step is not open to you now');
  const changed = overseasOf(call).update(row._id, changesOf(call, found, step, call.body));
  tell(call, row._id, 'overseas_step', {
    notes: call.body.notes as string | undefined,
    metadata: { step, decision: call.body.decision },
  });
  // Compared with the row read before the update, so saving the same coordinator again sends no
  // notice; tellOf skips the null of a cleared one.
  const { coordinatorUserId } = changed;
  if (coordinatorUserId !== found.coordinatorUserId)
    tellOf(call, row, [coordinatorUserId], 'You coordinate a treatment abroad');
  const decided = step === 'decide' && DECIDED[String(call.body.decision)];
  if (decided) tellOf(call, row, [row.referringClinician?.id], decided);
  return shownOverseas(call, row, changed);
}

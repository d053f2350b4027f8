/*
 * Lets the user say where a patient goes without holding any state: the draft and the loaded
 * destination data come in as props, and a choice goes out through change as a patch. The mode
 * decides which chooser is shown: facilities of the network, outside facilities, or those that
 * referred the patient here before. Once the receiving facility is known, and the mode is not
 * outside, a department and a doctor can be picked for it. A note at the end tells what the chosen
 * way means.
 */
import { Checkbox, Select, TextInput } from '@mantine/core';
import { asText, firstOf, idOf } from '#core/kit/answers';
import { formatDay } from '#core/kit/dates';
import { getCurrentUser, getFacilityId } from '#core/session/sessionStore';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { ViewTabs } from '#ui/page/ViewTabs';
import { departmentOptions } from '../case/RedirectTarget';
import type { ReceivingDepartment } from '../services/destinations';
import type { Referral } from '../services/referral';
import { receivingFacilityOf, referralsService } from '../services/referralsService';
import { BYPASS_REASONS } from '../vocabulary';
import { isMeant, routeNote } from './destinationRules';
import { FacilityList } from './FacilityList';
import { OutsideFacility } from './OutsideFacility';
import { REFERRAL_MODES, type ReferralDraft, type ReturnTarget } from './referralDraft';
import type { Destination } from './useDestination';

/**
 * Shared by the steps that edit the draft. They only read it: an edit shows once the owner has
 * merged the patch and rendered again.
 */
export interface StepProps {
  draft: ReferralDraft;
  /**
   * The patch is merged key by key, so a key that is present with undefined clears the old value,
   * while a missing key keeps it.
   */
  change: (changes: Partial<ReferralDraft>) => void;
  busy: boolean;
}

interface DestinationStepProps extends StepProps {
  destination: Destination;
  /** Where the patient is now; empty for who is at home. */
  patientPlace: string;
  /** Departments that the caller had in mind. */
  departmentTemplates?: readonly string[];
  /**
   * Only seeds the search box when the outside list appears; a later change is not picked up while
   * that list is shown.
   */
  outsideSearch?: string;
}

/** Whatever belonged to the former place must not go to the next one. */
const ELSEWHERE: Partial<ReferralDraft> = {
  departmentId: undefined,
  clinicianId: undefined,
  bypassReasonCode: undefined,
  bypassNote: undefined,
};

/** To whom the patient goes. */
export function DestinationStep(props: DestinationStepProps) {
  // A new mode, facility or return target spreads ELSEWHERE first and its own keys after. With
  // department d1 chosen, picking another facility sends departmentId: undefined, so d1 does not
  // linger for a place that may not have it. The facility and the return target are not part of
  // ELSEWHERE, so a mere change of mode leaves them in the draft.
  const { draft, change, busy, destination } = props;
  const { mode } = draft;
  return (
    <div className="rf-fields">
      <ViewTabs
        label="Kind of destination"
        value={mode}
        onChange={next => change({ ...ELSEWHERE, mode: next })}
        options={REFERRAL_MODES.map(({ key, label }) => ({ value: key, label }))}
      />
      {mode === 'facility' && (
        <FacilityList
          priority={draft.priority}
          patientId={draft.patientId}
          chosen={draft.facility?.id}
          busy={busy}
          onChoose={(facility, facilityStatus) => change({ ...ELSEWHERE, facility, facilityStatus })}
        />
      )}
      {mode === 'outside' && <OutsideFacility {...props} search={props.outsideSearch} />}
      {mode === 'return' && (
        <ReturnTargets
          patientId={draft.patientId ?? ''}
          chosen={draft.returnTarget}
          onChoose={returnTarget => change({ ...ELSEWHERE, returnTarget })}
        />
      )}
      {mode !== 'outside' && destination.facilityId && <Receiver {...props} />}
      <Way {...props} />
    </div>
  );
}

/** The departments that a caller had in mind come first. */
const meantFirst = (departments: readonly ReceivingDepartment[], templates: readonly string[] | undefined) =>
  departments.toSorted((a, b) => Number(isMeant(b, templates)) - Number(isMeant(a, templates)));

/**
 * Asks for the department and doctor at the receiving facility. Departments that match the
 * templates sort to the front by comparing 1 with 0; toSorted works on a copy and is stable, so
 * the loaded list stays as it was and the rest keep their order.
 */
function Receiver({ draft, change, busy, destination, departmentTemplates }: DestinationStepProps) {
  const { departments, clinicians, route } = destination;
  const { mode, departmentId, clinicianId } = draft;
  const own = getCurrentUser();
  // Returning an empty array drops a person, and a one-element array keeps them. Somebody with
  // userId u7, no name and only the first name Ann becomes { value: 'u7', label: 'Ann' }.
  const people = (clinicians.data ?? []).flatMap(each => {
    // The user id goes before the record id, so the value stored as clinicianId is the user's
    // wherever there is one. The check against the current user therefore looks at both of their
    // ids.
    const value = asText(each.userId) || asText(each.id);
    // Nobody refers a patient to themselves.
    if ([idOf(own), asText(own?.userId)].includes(value)) return [];
    const label = asText(each.name) || [each.firstName, each.lastName].filter(Boolean).join(' ');
    // An option without a value could not be stored, and one without a label could not be
    // recognised, so both are left out.
    return value && label ? [{ value, label }] : [];
  });
  // Choosing a department clears the doctor, who was picked from the former department's list. The
  // null for a missing choice keeps the selects controlled; with undefined Mantine would go on
  // showing the old value. Load errors appear only while there is no data, so a list that is
  // already there stays usable. The bypass fields appear only when the loaded route demands a
  // reason.
  return (
    <>
      <div className="rf-pair">
        <Select
          label="Department"
          withAsterisk
          searchable
          disabled={busy}
          placeholder={departments.loading ? 'Loading…' : 'Choose…'}
          error={departments.error !== null && !departments.data && 'The departments could not be loaded.'}
          data={departmentOptions(meantFirst(departments.data ?? [], departmentTemplates))}
          value={departmentId ?? null}
          onChange={id => change({ departmentId: id ?? undefined, clinicianId: undefined })}
        />
        <Select
          label="Doctor"
          searchable
          clearable
          disabled={busy || !departmentId || people.length === 0}
          placeholder={departmentId && people.length > 0 ? 'Anybody there' : '—'}
          error={clinicians.error !== null && !clinicians.data && 'The doctors could not be loaded.'}
          data={people}
          value={clinicianId ?? null}
          onChange={id => change({ clinicianId: id ?? undefined })}
        />
      </div>
      {mode === 'facility' && (
        <Checkbox
          label="Ask for advice only: the patient stays here"
          disabled={busy}
          checked={draft.adviceOnly ?? false}
          onChange={event => change({ adviceOnly: event.currentTarget.checked })}
        />
      )}
      {mode === 'facility' && route.data?.reasonRequired && (
        <div className="rf-pair">
          <Select
            label="Reason for skipping a level"
            withAsterisk
            disabled={busy}
            placeholder="Choose…"
            data={BYPASS_REASONS.options}
            value={draft.bypassReasonCode ?? null}
            onChange={code => change({ bypassReasonCode: code ?? undefined })}
          />
          <TextInput
            label="Note on the reason"
            disabled={busy}
            value={draft.bypassNote ?? ''}
            onChange={event => change({ bypassNote: event.currentTarget.value })}
          />
        </div>
      )}
    </>
  );
}

/** What the chosen way means, as far as the rules of the network know it. */
function Way({ draft, destination, patientPlace }: DestinationStepProps) {
  // The outside and internal modes have fixed texts and return before the route is looked at; only
  // the facility and return modes depend on it.
  const { mode } = draft;
  if (mode === 'outside') {
    return (
      <div className="rf-note" data-kind="ok">
        Outside Velto — after sending you print the referral letter (with a reply slip) and the medical
        history for the patient. Nobody there triages it in Velto: record the outcome when you learn it.
      </div>
    );
  }
  if (mode === 'internal') {
    return (
      <div className="rf-note" data-kind="ok">
        {patientPlace && <p>Patient currently in: {patientPlace}</p>}
        <p>
          ⟲ Within this facility — no records need sharing. For advice without a transfer of care, use a
          department consultation request instead.
        </p>
      </div>
    );
  }
  const { route } = destination;
  // A failed check does not block the step. With data from an earlier answer the note below is
  // shown instead of this hint.
  if (route.error !== null && !route.data)
    return (
      <p className="rf-hint">
        The referral pathway could not be checked. The server checks it when you send.
      </p>
    );
  const note = routeNote(route.data);
  if (!note) return null;
  return (
    <div className="rf-note" data-kind={note.kind}>
      <p>
        <b>{note.direction}</b> · {note.text}
      </p>
      {note.message && <p>{note.message}</p>}
    </div>
  );
}

/** Every other facility that has sent the patient here, once, with its last referral. */
function returnTargets(referrals: readonly Referral[], here: string | null | undefined): ReturnTarget[] {
  // The first referral met for a facility wins and nothing is sorted here, so the kept one is the
  // latest only if the rows arrive newest first. Rows r3 from A, r2 from B and r1 from A give A
  // with r3, then B with r2, because a Map keeps the order of insertion.
  const found = new Map<string, ReturnTarget>();
  for (const referral of referrals) {
    const facilityId = referral.referredFromFacility;
    // Skips referrals without a known sender, those this facility sent itself (internal ones too),
    // and those that another facility received.
    if (!facilityId || facilityId === here || receivingFacilityOf(referral) !== here) continue;
    if (!found.has(facilityId))
      found.set(facilityId, {
        facilityId,
        name: referral.referredFromFacilityName,
        referralId: idOf(referral),
      });
  }
  return [...found.values()];
}

interface ReturnTargetsProps {
  patientId: string;
  chosen?: ReturnTarget;
  onChoose: (target: ReturnTarget) => void;
}

function ReturnTargets({ patientId, chosen, onChoose }: ReturnTargetsProps) {
  // The caller passes an empty id when the draft has no patient, and the condition is then false,
  // so no request is made for nobody.
  const referrals = useLoaded({
    choice: [patientId],
    when: patientId !== '',
    load: signal => referralsService.getPatientReferrals(patientId, {}, signal),
  });
  // Emptiness is judged on the derived targets and not on the rows: a patient may have many
  // referrals and still none that came here from elsewhere.
  return (
    <Loaded
      from={referrals}
      failed="The patient’s earlier referrals could not be loaded."
      isEmpty={rows => returnTargets(rows, getFacilityId()).length === 0}
      empty="No other facility has referred this patient here."
    >
      {rows => (
        <ul className="rf-places" aria-label="Facilities that referred the patient">
          {returnTargets(rows, getFacilityId()).map(target => {
            // Targets are built anew on each render, so they are compared by facility id;
            // comparing the objects would lose the choice.
            const isChosen = target.facilityId === chosen?.facilityId;
            // The target carries only the referral's id, so its row is looked up again for the
            // number and the date.
            const last = rows.find(each => idOf(each) === target.referralId);
            // React would write data-chosen="false" for false, which a style on the bare attribute
            // still matches; undefined leaves the attribute out.
            return (
              <li key={target.facilityId} className="rf-place" data-chosen={isChosen || undefined}>
                <button type="button" aria-pressed={isChosen} onClick={() => onChoose(target)}>
                  <b>{target.name || 'The referring facility'}</b>
                  <span className="rf-second">
                    {last?.referralNumber} · {formatDay(firstOf(last?.sentAt, last?.createdAt), 'short')}
                  </span>
                </button>
              </li>
            );
          })}
        </ul>
      )}
    </Loaded>
  );
}

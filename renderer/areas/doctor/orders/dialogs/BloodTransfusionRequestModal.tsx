/*
 * Lets a doctor ask the blood bank for blood and decides which laboratory and which nurses get the
 * request. Laboratories, nurses and admissions are loaded side by side; the patient's ward then
 * settles which nurses are chosen until somebody changes the choice. On submit the form is checked
 * first, then nurses and laboratory, then the doubts are looked up and put to the doctor, and only
 * after that is the request created. The chosen nurses are held outside the draft and join its
 * values at that last step.
 */
import { Alert, Checkbox, Input, Pill, Select, Text, Textarea, TextInput } from '@mantine/core';
import { useDebouncedValue } from '@mantine/hooks';
import { useState } from 'react';
import {
  facilitySettingsService,
  type LaboratoryRef,
} from '#areas/facility/services/facilitySettingsService';
import { isActiveStay } from '#areas/inpatient/services/stay';
import { type AssignableNurse, bloodBankService } from '#areas/laboratory/services/bloodBankService';
import { BloodReactions } from '#areas/laboratory/shared/blood/BloodReactions';
import { reactionsIn } from '#areas/laboratory/shared/blood/reactionRules';
import { BLOOD_COMPONENTS, BLOOD_GROUPS, ORDER_PRIORITIES } from '#areas/laboratory/vocabulary';
import { useAdmissions } from '#areas/patients/shared/usePresentVisit';
import { asText, type Fields } from '#core/kit/answers';
import { getFacilityId } from '#core/session/facilityContext';
import { Tag } from '#ui/badges/Tag';
import { Loaded, LoadFailed } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useKeptDraft } from '#ui/dialogs/keptTyping';
import { useDraft } from '#ui/dialogs/useDraft';
import { ChosenPill } from '#ui/inputs/ChosenPill';
import { SearchBox } from '#ui/page/Toolbar';
import type { OrderDialogProps } from '../../shared/orderTypes';
import { bloodAskedBefore } from './bloodAskedBefore';
import { OrderTitle } from './OrderTitle';
import {
  knownBloodGroup,
  requestPatientId,
  type TransfusionDraft,
  toTransfusionRequest,
  usualNurses,
} from './transfusionRequest';
import { useDoubts } from './useDoubts';
import './order-dialogs.css';

/**
 * A list that reaches this length is taken to be cut, and a line below it says to search. Nothing
 * is cut here.
 */
const MOST_NURSES = 200;
/**
 * The limit itself passes without a question: 10 units go through, 11 are asked about.
 */
const MANY_UNITS = 10;

/** Where the request goes by itself, or where it can go. */
async function loadLaboratories(signal: AbortSignal): Promise<{ own?: LaboratoryRef; all: LaboratoryRef[] }> {
  // Without a facility there is no default to look up, and the doctor chooses from the list.
  const facilityId = getFacilityId();
  // A failed lookup counts as having no default, so it leads to the choice by hand instead of
  // blocking the request.
  const own = facilityId
    ? await facilitySettingsService.getDefaultLaboratory(facilityId, signal).catch(() => undefined)
    : undefined;
  // The full list is fetched only when there is no default. Its failure is not caught, since
  // without either one the request has nowhere to go; the form then shows the error with a retry.
  return { own, all: own ? [] : await facilitySettingsService.getAllLaboratories(signal) };
}

/**
 * A single name field goes first; otherwise the two parts are joined, and an absent part leaves no
 * stray blank. The result can be empty, which is why the texts below fall back to "The patient".
 */
const nameOf = (patient: Fields): string =>
  asText(patient.name) || [patient.firstName, patient.lastName].map(asText).filter(Boolean).join(' ');

/** Read anew when the request is sent: a reaction may be a minute old. */
async function doubtsByHistory(patientId: string, name: string): Promise<string[]> {
  try {
    // Only the first reaction found for this patient is told, and none means no doubt.
    const [last] = reactionsIn(await bloodBankService.getIssueRecords(), patientId);
    if (!last) return [];
    // The notes go into one sentence, so their line breaks become dots: "Fever" and "Rash" on two
    // lines read "Fever · Rash".
    const notes = asText(last.adverseReactionNotes).trim().replaceAll('\n', ' · ');
    return [`${name || 'The patient'} did not tolerate an earlier transfusion: ${notes}.`];
  } catch {
    // A failed lookup becomes a doubt of its own. An empty list would look the same as a history
    // without reactions.
    return ['Whether earlier transfusions were tolerated could not be looked up.'];
  }
}

/**
 * Covers only what stands in the draft. Nurses and laboratory are checked on saving, because they
 * can come from outside it. Units have to be a whole number without a leading zero: "2" and " 12 "
 * pass, while "0", "1.5", "-1" and "05" do not.
 */
function checkRequest(draft: TransfusionDraft) {
  return {
    ...(!draft.bloodGroup && { bloodGroup: 'Choose the blood group' }),
    ...(!draft.component && { component: 'Choose the component' }),
    ...(!draft.indication.trim() && { indication: 'Please provide a clinical indication for this request.' }),
    ...(!/^[1-9]\d*$/.test(draft.units.trim()) && { units: 'Units requested must be at least 1.' }),
  };
}

interface NursesProps {
  /** Those who are listed before somebody searches. */
  usual: LoadedState<AssignableNurse[]>;
  /** Where the patient lies. */
  ward?: string;
  /**
   * The choice belongs to the caller; this part reports a whole new list for each change.
   */
  chosen: readonly AssignableNurse[];
  onChange: (nurses: AssignableNurse[]) => void;
}

/** Who gets to see the request. */
function Nurses({ usual, ward, chosen, onChange }: NursesProps) {
  const [typed, setTyped] = useState('');
  // Follows the typing after 300 ms, without blanks at the ends, so blanks alone start no search.
  const [search] = useDebouncedValue(typed.trim(), 300);
  // Asks the server only when there is something to search for. In the time between typing and
  // asking, `behind` says that the result does not yet belong to the text in the box.
  const found = useLoaded({
    view: [search],
    when: search !== '',
    behind: typed.trim() !== search,
    load: signal => bloodBankService.getAssignableNurses(search, signal),
  });
  // The usual list stays in place while a search is under way, so the list does not vanish between
  // two words. A search that failed is no longer loading, so its error is what is shown.
  const nurses = search === '' || found.loading ? usual : found;
  // Compared by id, because the usual list and a search bring different objects for the same
  // nurse.
  const isChosen = ({ id }: AssignableNurse) => chosen.some(each => each.id === id);
  // Removes or appends one nurse and leaves the rest, so those chosen earlier stay chosen even
  // when a later search does not list them.
  const toggle = (nurse: AssignableNurse) =>
    onChange(isChosen(nurse) ? chosen.filter(({ id }) => id !== nurse.id) : [...chosen, nurse]);
  // Judged only on the usual list: a search that finds nobody on shift says nothing about who is
  // rostered. Until the list has come there is no warning.
  const isWithoutUsual = search === '' && nurses.data && usualNurses(nurses.data, ward).length === 0;
  // Who is chosen for a start stands above the search.
  if (usual.loading) return <SkeletonRows />;
  return (
    <Input.Wrapper
      label="Assign Nurses"
      labelElement="div"
      withAsterisk
      description="Only the nurses assigned here (and the ward's head nurse) will see this request."
    >
      <Pill.Group my={6}>
        {chosen.map(nurse => (
          <ChosenPill key={nurse.id} name={nurse.name ?? 'Unnamed'} onRemove={() => toggle(nurse)} />
        ))}
      </Pill.Group>
      {chosen.length === 0 && isWithoutUsual && (
        <Alert color="warning" p="xs" mb="xs">
          No nurse is rostered to a general ward for this shift — select who should receive this request.
        </Alert>
      )}
      <SearchBox
        value={typed}
        onChange={setTyped}
        placeholder="Search nurses by name, employee ID or email..."
      />
      <div className="od-catalogue">
        <Loaded
          from={nurses}
          failed="The nurses could not be loaded."
          empty="No nurses found at your facility."
        >
          {rows => (
            <fieldset className="od-list" aria-label="Nurses">
              {rows.map(nurse => (
                <Checkbox
                  key={nurse.id}
                  checked={isChosen(nurse)}
                  onChange={() => toggle(nurse)}
                  label={
                    <>
                      {nurse.name}{' '}
                      {nurse.isGeneralWard && nurse.hasActiveShift && (
                        <Tag color="good">General ward · on shift</Tag>
                      )}
                    </>
                  }
                  description={[
                    nurse.employeeId,
                    nurse.wardName
                      ? [nurse.wardName, nurse.shiftType].filter(Boolean).join(' · ')
                      : 'No shift today',
                    nurse.email,
                  ]
                    .filter(Boolean)
                    .join(' · ')}
                />
              ))}
              {rows.length >= MOST_NURSES && (
                <Text size="xs">
                  Showing the first {MOST_NURSES} nurses — search to find anyone not listed.
                </Text>
              )}
            </fieldset>
          )}
        </Loaded>
      </div>
    </Input.Wrapper>
  );
}

/** Asks the blood bank for blood. */
export function BloodTransfusionRequestModal({ patient, onSuccess, onClose }: OrderDialogProps) {
  const name = nameOf(patient);
  const ask = useDoubts();
  const laboratories = useLoaded({ load: loadLaboratories });
  const usual = useLoaded({ load: signal => bloodBankService.getAssignableNurses(undefined, signal) });
  const admissions = useAdmissions(requestPatientId(patient));
  // The ward of the first active stay. It stays undefined for a patient who is not admitted as
  // well as for one whose admissions are unread; the next line tells the two apart.
  const ward = admissions.data?.find(isActiveStay)?.ward;
  // True when no ward is known and the admissions came incomplete or not at all. Nurses are then
  // not chosen beforehand, as the usual choice without a ward could reach people who do not look
  // after this patient.
  const isWardUnread = !ward && Boolean(admissions.onlyOwn || (!admissions.data && admissions.error));
  // Undefined means that nobody has touched the choice, and the usual nurses apply. An empty list
  // means that all were removed on purpose, and they do not come back. With A and B as the usual
  // ones, removing A stores B alone, and from then on later loads no longer alter the choice.
  const [picked, setPicked] = useState<AssignableNurse[]>();
  // Nobody has chosen yet: then it goes to who is there.
  const nurses = picked ?? (admissions.loading || isWardUnread ? [] : usualNurses(usual.data ?? [], ward));
  // Where a default laboratory exists the form only names it; the select is left out, and the
  // draft's own laboratory stays empty.
  const own = laboratories.data?.own;
  // The blood group here is also what the record says, and is compared with the chosen one in the
  // form and on saving. The nurses stay empty in the draft and are filled in when it is sent.
  const first: TransfusionDraft = {
    bloodGroup: knownBloodGroup(patient.bloodGroup),
    component: 'Packed Red Cells',
    units: '1',
    indication: '',
    urgency: 'routine',
    laboratoryId: '',
    nurses: [],
  };
  const draft = useDraft({
    first,
    check: checkRequest,
    // What makes the request impossible is thrown first, so nobody is asked about doubts for a
    // request that could not be sent anyway.
    save: async values => {
      if (!requestPatientId(patient))
        throw new Error('No patient selected. Please close and reopen this form from a patient record.');
      // The check uses the nurses in force, whether picked or usual, and not the draft's empty
      // list.
      if (nurses.length === 0)
        throw new Error('Assign at least one nurse — an unassigned request is not visible to any nurse.');
      // The default laboratory goes before a choice in the draft.
      const laboratoryId = own?.id ?? values.laboratoryId;
      if (!laboratoryId) throw new Error('Please select a laboratory to send this request to.');
      // Without a group in the record there is nothing to contradict, so no doubt arises.
      const isOther = first.bloodGroup && values.bloodGroup !== first.bloodGroup;
      const isMany = Number(values.units) > MANY_UNITS;
      const group = `${name || 'The patient'} is ${first.bloodGroup} by the record, and ${values.bloodGroup} is asked for.`;
      const many = `${values.units.trim()} units are more than a massive bleeding takes at once.`;
      // Both lookups run side by side at the moment of sending, as the form may have been open for
      // a while. Each gives a list of sentences, and these are joined with the two found in the
      // form itself.
      const doubts = await Promise.all([
        bloodAskedBefore(requestPatientId(patient), values.component),
        doubtsByHistory(requestPatientId(patient), name),
      ]);
      // The request is created only after this has been waited for, so a rejection here ends the
      // save with nothing sent.
      await ask([...doubts.flat(), ...(isOther ? [group] : []), ...(isMany ? [many] : [])], {
        title: 'Request this blood anyway?',
        confirmLabel: 'Request it',
      });
      // Nurses and laboratory are laid over the draft's values, which may both be empty there.
      return bloodBankService.createRequest(
        toTransfusionRequest({ ...values, nurses, laboratoryId }, patient, name),
      );
    },
    done: 'Transfusion request submitted.',
    failed: 'Failed to submit transfusion request.',
    onDone: () => {
      onSuccess?.();
      onClose();
    },
  });
  // Kept per patient, so an indication typed for one does not appear in the form of another.
  // Group, component and units are not among the kept fields and begin from the values above.
  useKeptDraft(`blood request ${requestPatientId(patient)}`, draft, ['indication']);
  const { field } = draft;
  return (
    <FormDialog
      title={<OrderTitle title="Request Blood Transfusion" patient={patient} />}
      size={720}
      draft={draft}
      submit="Submit Request"
      onClose={onClose}
    >
      {requestPatientId(patient) && <BloodReactions patientId={requestPatientId(patient)} />}
      <div className="od-fields">
        <Select
          label="Blood Group"
          withAsterisk
          data={BLOOD_GROUPS}
          placeholder="Not recorded"
          description={
            first.bloodGroup &&
            draft.values.bloodGroup !== first.bloodGroup && (
              <Text span size="xs" fw={600} c="red.7">
                The patient's record says {first.bloodGroup}.
              </Text>
            )
          }
          {...field('bloodGroup')}
        />
        <Select label="Component" withAsterisk data={BLOOD_COMPONENTS} {...field('component')} />
        <TextInput label="Units Requested" withAsterisk inputMode="numeric" {...field('units')} />
        <Select
          label="Urgency"
          withAsterisk
          allowDeselect={false}
          data={ORDER_PRIORITIES.map(({ value, label }) => ({ value, label }))}
          {...field('urgency')}
        />
      </div>
      <Textarea
        label="Clinical Indication"
        withAsterisk
        minRows={3}
        autosize
        mb="md"
        placeholder="e.g. Acute blood loss, severe anemia (Hb 6.2 g/dL), pre-op preparation..."
        {...field('indication')}
      />
      {laboratories.loading && (
        <Text size="sm" mb="md">
          Resolving destination laboratory...
        </Text>
      )}
      {!laboratories.data && Boolean(laboratories.error) && (
        <LoadFailed
          error={laboratories.error}
          what="The laboratories could not be loaded, so the request cannot be sent yet."
          onRetry={laboratories.reload}
        />
      )}
      {own && (
        <Text size="sm" mb="md">
          This request will be sent to <b>{own.name}</b>.
        </Text>
      )}
      {laboratories.data && !own && (
        <Select
          label="Laboratory"
          withAsterisk
          mb="md"
          placeholder="Select a laboratory..."
          data={laboratories.data.all.map(({ id, name: label }) => ({ value: id, label }))}
          {...field('laboratoryId')}
        />
      )}
      {isWardUnread && (
        <LoadFailed
          error={admissions.error}
          what="Where the patient lies could not be loaded. Choose the nurses who look after them."
          onRetry={admissions.reload}
          busy={admissions.refreshing}
        />
      )}
      {/* Whoever ticked one before it is known where the patient lies would leave out the others there. */}
      {admissions.loading ? (
        <SkeletonRows />
      ) : (
        <Nurses usual={usual} ward={ward} chosen={nurses} onChange={setPicked} />
      )}
    </FormDialog>
  );
}

/*
 * One dialog with two forms, chosen by mode: ordering an autopsy for a death, or giving an
 * existing case to a doctor. Each form keeps its input in a draft that bundles the checks, the
 * service call and the message afterwards, and FormDialog works from that draft. Both take the
 * list of doctors from the same hook. The saved case goes back to the opener through onDone, which
 * is also where the dialog gets closed.
 */
import { Alert, Select, Textarea } from '@mantine/core';
import { formatDay } from '#core/kit/dates';
import { SegmentChoice } from '#ui/clinical/SegmentChoice';
import { useLoaded } from '#ui/data/useLoaded';
import { choiceOf } from '#ui/dialogs/choiceOf';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { RecordSearch } from '#ui/inputs/RecordSearch';
import { PersonCell } from '#ui/people/PersonCell';
import { identityFacts } from '#ui/people/patientIdentity';
import type { DeceasedListRow } from '../../services/death';
import { certificateStateOf } from '../../services/deathRules';
import type { PostmortemCase } from '../../services/postmortem';
import { type NewPostmortem, postmortemService } from '../../services/postmortemService';
import { registryService } from '../../services/registryService';
import { POSTMORTEM_PRIORITIES } from '../../vocabulary';

/**
 * Asks for ten hits at most, so a vague search needs more letters rather than scrolling. The
 * signal lets a superseded search be aborted.
 */
const findDeaths = async (search: string, signal?: AbortSignal): Promise<DeceasedListRow[]> =>
  (await registryService.listDeaths({ search, limit: 10 }, signal)).rows;

/**
 * A release is named in place of the certificate, because it alone already rules out an order.
 */
const certificateText = (death: DeceasedListRow) =>
  death.isReleased ? 'body released' : `certificate ${certificateStateOf(death).label.toLowerCase()}`;

/** Why none can be ordered for this death. */
function orderProblem(death: DeceasedListRow | null | undefined): string | undefined {
  // Doubles as the message for the empty search field, so an order without a death is refused like
  // any other problem.
  if (!death) return 'For whom?';
  // Tested before the certificate state: a released body blocks the order whatever the certificate
  // would permit.
  if (death.isReleased) return 'The body has been released.';
  const { canOrderAutopsy, orderBlockedReason } = certificateStateOf(death);
  // The specific reason is preferred; the general sentence steps in only when none was given.
  return canOrderAutopsy ? undefined : orderBlockedReason || 'An autopsy was ordered already.';
}

interface OrderProps {
  mode: 'order';
  /** Whose record is open; without it the death is searched for. */
  death?: DeceasedListRow;
  /** What the registration had asked for. */
  first?: Omit<NewPostmortem, 'deathRecordId'>;
  /**
   * Receives the created case, whose id the management page uses to open it.
   */
  onDone: (made: PostmortemCase) => void;
  onClose: () => void;
}

interface AssignProps {
  mode: 'assign';
  postmortem: PostmortemCase;
  onDone: (changed: PostmortemCase) => void;
  onClose: () => void;
}

/** Orders an autopsy, or gives a case to a doctor. */
export const AutopsyOrderDialog = (props: OrderProps | AssignProps) =>
  props.mode === 'order' ? <OrderForm {...props} /> : <AssignForm {...props} />;

const useDoctors = () => {
  // Loaded each time a form mounts, so the numbers of open cases are those at the opening of the
  // dialog.
  const doctors = useLoaded({ load: signal => postmortemService.getAssignableDoctors({}, signal) });
  // These props are spread after those of the draft field and override them. That is why error is
  // added only when loading failed: a constant error key, even undefined, would wipe out the
  // field's own message. An option joins what is known, so 3 open cases end in "· 3 open", while 0
  // is filtered out.
  return {
    disabled: !doctors.data,
    searchable: true,
    placeholder: doctors.loading ? 'Loading…' : undefined,
    ...(doctors.error && !doctors.data ? { error: 'The doctors could not be loaded.' } : {}),
    data: (doctors.data ?? []).map(({ id, name, specialization, openCases }) => ({
      value: id,
      label: [name, specialization, openCases && `${openCases} open`].filter(Boolean).join(' · '),
    })),
  };
};

interface OrderDraft {
  death: DeceasedListRow | null;
  priority: string;
  assignedDoctorId: string;
  reason: string;
}

function OrderForm({ death: given, first, onDone, onClose }: OrderProps) {
  const doctors = useDoctors();
  // A death passed in and the wishes of the registration fill the draft. Without them it starts
  // with no death, routine priority and no doctor.
  const draft = useDraft({
    first: {
      death: given ?? null,
      priority: first?.priority ?? 'routine',
      assignedDoctorId: first?.assignedDoctorId ?? '',
      reason: first?.reason ?? '',
    } as OrderDraft,
    // Only the death can be wrong; doctor and reason are optional, and the priority has a default.
    check: ({ death }) => {
      const problem = orderProblem(death);
      return problem ? { death: problem } : {};
    },
    // The non-null assertion on the death relies on check, which reports a problem for null. An
    // empty doctor or a reason of mere spaces is left out of the request instead of being sent as
    // an empty string.
    save: ({ death, priority, assignedDoctorId, reason }) =>
      postmortemService.create({
        deathRecordId: death!._id,
        priority,
        ...(assignedDoctorId && { assignedDoctorId }),
        ...(reason.trim() && { reason: reason.trim() }),
      }),
    // With an empty case number the text would hold two spaces in a row; they are reduced to one,
    // giving "Autopsy ordered".
    done: ({ caseNumber }) => `Autopsy ${caseNumber} ordered`.replace('  ', ' '),
    failed: 'The autopsy could not be ordered.',
    onDone,
  });
  const { values, change, field } = draft;
  // The search is drawn only if no death was given, so an order begun from an open record can't be
  // switched to another person. The priority handler ignores an empty choice, which keeps the
  // draft from losing its priority.
  return (
    <FormDialog
      title={given ? `Order an autopsy of ${given.name}` : 'Request autopsy'}
      sub={given && [...identityFacts(given.patient), `died ${formatDay(given.diedAt, 'short')}`].join(' · ')}
      draft={draft}
      submit="Order autopsy"
      onClose={onClose}
    >
      {!given && (
        <RecordSearch
          label="Whose death"
          required
          autoFocus
          what="deaths"
          placeholder="Name, number or cause"
          search={findDeaths}
          itemKey={death => death._id}
          itemName={death => [death.name, death.number].filter(Boolean).join(' · ')}
          drawItem={death => (
            <PersonCell
              name={death.name}
              detail={[death.number, `died ${formatDay(death.diedAt, 'short')}`, certificateText(death)]
                .filter(Boolean)
                .join(' · ')}
              isDetailWhole
            />
          )}
          value={values.death}
          error={field('death').error as string}
          onChange={death => change({ death })}
          mb="md"
        />
      )}
      <SegmentChoice
        label="Priority"
        options={POSTMORTEM_PRIORITIES.options}
        value={values.priority as 'routine'}
        onChange={priority => priority && change({ priority })}
      />
      <Select
        label="Examining doctor"
        description="May be assigned later"
        clearable
        my="md"
        {...choiceOf(draft, 'assignedDoctorId')}
        {...doctors}
      />
      <Textarea label="Reason" autosize minRows={2} mb="md" {...field('reason')} />
      <Alert color="info" mb="md">
        The death certificate is withheld until the autopsy is finalized, and the body stays until the
        findings are reviewed.
      </Alert>
    </FormDialog>
  );
}

function AssignForm({ postmortem, onDone, onClose }: AssignProps) {
  const doctors = useDoctors();
  // An empty former doctor makes this a first assignment, anything else a reassignment. The
  // titles, the button and the messages all follow from it.
  const { assignedDoctorId: former, assignedDoctorName } = postmortem;
  // Starts with the present doctor selected, so the dialog shows who has the case.
  const draft = useDraft({
    first: { doctorId: former },
    // The empty choice is tested first. Otherwise an unassigned case, where the choice and the
    // former doctor are both empty, would be told that the doctor has the case already.
    check: ({ doctorId }) =>
      !doctorId
        ? { doctorId: 'Choose a doctor' }
        : doctorId === former
          ? { doctorId: `${assignedDoctorName || 'This doctor'} has the case already` }
          : {},
    // Hands over the whole case, not just its id, along with the new doctor.
    save: ({ doctorId }) => postmortemService.assign(postmortem, doctorId),
    done: former ? 'Autopsy reassigned' : 'Doctor assigned',
    failed: 'The doctor could not be assigned.',
    onDone,
  });
  // The warning about findings already begun needs both a former doctor and the status
  // 'in_progress'; before that there is no started work to pass on.
  return (
    <FormDialog
      title={former ? 'Reassign doctor' : 'Assign doctor'}
      sub={`${postmortem.name} · case ${postmortem.caseNumber}`}
      size={480}
      draft={draft}
      submit={former ? 'Reassign' : 'Assign'}
      onClose={onClose}
    >
      <Select label="Examining doctor" withAsterisk mb="md" {...choiceOf(draft, 'doctorId')} {...doctors} />
      {former && postmortem.status === 'in_progress' && (
        <Alert color="orange" mb="md">
          {assignedDoctorName || 'The doctor'} has begun. The findings so far stay, and only the new doctor
          can go on.
        </Alert>
      )}
    </FormDialog>
  );
}

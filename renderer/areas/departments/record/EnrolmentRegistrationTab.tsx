/*
 * Shows what a department holds on an enrolled patient and, for users who may edit, the controls
 * that change the case officer, the tags and the status. Assigning, unassigning and reopening
 * share one action, the tags are saved from a draft of their own, and closing is left to a dialog.
 * Each route is handed `onChanged` as its way to refresh, since the facts are read straight from
 * the `enrolment` prop and not copied into state.
 */
import { Button, Group, Text, TextInput } from '@mantine/core';
import { useEffect, useState } from 'react';
import { formatPhoneForDisplay } from '#core/display/phones';
import { formatDay } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { useDraft } from '#ui/dialogs/useDraft';
import { type PickedStaffUser, StaffUserPicker } from '#ui/inputs/StaffUserPicker';
import { FactList } from '#ui/page/FactList';
import { patientName } from '#ui/people/patientFacts';
import { departmentWorkspaceService } from '../services/departmentWorkspaceService';
import type { Enrolment } from '../services/enrolment';
import type { EnrolmentChange } from '../services/workspace/enrolments';
import { ENROLMENT_STATUSES } from '../vocabulary';
import { CloseEnrolmentDialog } from './CloseEnrolmentDialog';
import { Part } from './Part';
import type { RecordTabProps } from './recordTabs';
import { useFormKey } from './useFormKey';

/**
 * The name wins. With an id alone, its first eight characters stand in, so '64f0c2a19b3e' reads
 * '64f0c2a1…'. With neither, nobody is assigned.
 */
const officerText = ({ assignedOfficerName: name, assignedOfficerId: id }: Enrolment) =>
  name || (id ? `${id.slice(0, 8)}…` : 'Not assigned');

/** Who the patient is to this department, and who looks after them. */
export function EnrolmentRegistrationTab(props: RecordTabProps) {
  const { enrolment } = props;
  const { tags } = enrolment;
  return (
    <>
      <div className="de-box">
        <FactList
          facts={[
            ['Department number', enrolment.deptRegNo || '—'],
            ['Status', <ENROLMENT_STATUSES.Badge key="status" of={enrolment.status} />],
            ['Enrolled', formatDay(enrolment.enrolledAt)],
            ['Last seen', formatDay(enrolment.lastSeenAt)],
            ['Case officer', officerText(enrolment)],
            ['Phone', formatPhoneForDisplay(enrolment.phone)],
            ['Hospital ID', enrolment.mrn || '—'],
            ['National ID', enrolment.nationalId],
            ['Closed', enrolment.closedAt && formatDay(enrolment.closedAt)],
            ['Closed because', enrolment.closeReason, true],
            [
              'Tags',
              tags.length > 0 ? (
                <Group key="tags" gap={4}>
                  {tags.map(tag => (
                    <Tag key={tag} color="gray">
                      {tag}
                    </Tag>
                  ))}
                </Group>
              ) : (
                'None'
              ),
            ],
          ]}
        />
      </div>
      {props.canEdit && <ManageEnrolment {...props} />}
    </>
  );
}

/**
 * What the status part offers depends on two facts. An active enrolment can be closed; any other
 * can be reopened, unless the patient has died, when a sentence takes the button's place.
 */
function ManageEnrolment({ departmentId, enrolment, onChanged }: RecordTabProps) {
  // Picking somebody saves nothing yet: it swaps the search box for the name with Assign and
  // Cancel, and the change is sent on Assign.
  const [picked, setPicked] = useState<PickedStaffUser>();
  const [closing, setClosing] = useState(false);
  // The saved tags go in as text, and what comes back is the key of the `Tags` form below. A new
  // key mounts that form again with a draft begun from the enrolment's current tags, so `Tags`
  // reports through `setTyped` whether it holds unsaved text.
  const [shown, setTyped] = useFormKey(enrolment.tags.join(', '));
  const { _id, assignedOfficerId, status, isDeceased } = enrolment;
  const reload = { reload: onChanged };
  // One action serves assign, unassign and reopen, so they share a busy state and the one error
  // shown above them. Each call passes just the field it changes; an officer of `null` takes the
  // assignment away. Success clears the picked person, which brings the search box back.
  const change = useAction(
    (changed: EnrolmentChange) => departmentWorkspaceService.updateEnrolment(departmentId, _id, changed),
    { reload, done: `${patientName(enrolment)}: enrolment changed`, onDone: () => setPicked(undefined) },
  );
  return (
    <Part title="Manage enrolment">
      <ActionError of={change} />
      <div className="de-manage">
        <b>Case officer</b>
        {picked ? (
          <Group gap="xs">
            <b>{picked.name}</b>
            <Button
              size="xs"
              loading={change.busy}
              onClick={() => change.run({ assignedOfficerId: picked.userId })}
            >
              Assign
            </Button>
            <Button size="xs" variant="default" disabled={change.busy} onClick={() => setPicked(undefined)}>
              Cancel
            </Button>
          </Group>
        ) : (
          <Group gap="xs">
            <div style={{ width: 260 }}>
              <StaffUserPicker
                placeholder={assignedOfficerId ? 'Search staff to reassign' : 'Search staff to assign'}
                onPick={setPicked}
              />
            </div>
            {assignedOfficerId && (
              <Button
                size="xs"
                variant="default"
                loading={change.busy}
                onClick={() => change.run({ assignedOfficerId: null })}
              >
                Unassign
              </Button>
            )}
          </Group>
        )}
        <b>Tags</b>
        <Tags
          key={shown}
          departmentId={departmentId}
          enrolment={enrolment}
          onChanged={onChanged}
          onTyped={setTyped}
        />
        <b>Status</b>
        {status === 'active' ? (
          <Group gap="xs">
            <Button size="xs" variant="default" c="red.7" onClick={() => setClosing(true)}>
              Close enrolment…
            </Button>
            <Text size="xs" c="dimmed">
              Takes the patient off this department’s active list
            </Text>
          </Group>
        ) : isDeceased ? (
          <Text size="sm">{patientName(enrolment)} has died.</Text>
        ) : (
          <Group gap="xs">
            <Button
              size="xs"
              variant="default"
              loading={change.busy}
              onClick={() => change.run({ status: 'active' })}
            >
              Reopen enrolment
            </Button>
            <Text size="xs" c="dimmed">
              Puts the patient back on the active list
            </Text>
          </Group>
        )}
      </div>
      {closing && (
        <CloseEnrolmentDialog
          departmentId={departmentId}
          enrolment={enrolment}
          onChanged={onChanged}
          onClose={() => setClosing(false)}
        />
      )}
    </Part>
  );
}

/**
 * Without `canEdit`, because the form is rendered inside a part that only editors get to see.
 */
interface TagsProps extends Omit<RecordTabProps, 'canEdit'> {
  onTyped: (isTyped: boolean) => void;
}

/**
 * Edits the tags as one line of comma-separated text; the list is made from it on saving.
 */
function Tags({ departmentId, enrolment, onChanged, onTyped }: TagsProps) {
  const { _id } = enrolment;
  const tags = useDraft({
    first: { tags: enrolment.tags.join(', ') },
    // Turns the text back into a list: ' outreach, , school ' becomes ['outreach', 'school'], as
    // blank pieces are dropped after trimming. An emptied field sends an empty list, which is how
    // the last tag is removed. Repeated tags are not merged.
    save: ({ tags: typed }) =>
      departmentWorkspaceService.updateEnrolment(departmentId, _id, {
        tags: typed
          .split(',')
          .map(tag => tag.trim())
          .filter(Boolean),
      }),
    meanwhile: {
      // Joined in the same way as `first`, so that the stored tags and the draft can be compared
      // as text.
      read: async () => ({
        tags: (await departmentWorkspaceService.getEnrolment(departmentId, _id)).tags.join(', '),
      }),
    },
    reload: { reload: onChanged },
    done: `${patientName(enrolment)}: tags saved`,
  });
  // Spaces at either end don't count as a change, so they alone leave the button disabled.
  const isSame = tags.values.tags.trim() === enrolment.tags.join(', ').trim();
  // Keeps the parent's form key informed while the text differs from what was saved.
  useEffect(() => {
    onTyped(tags.unsaved);
    // Runs before each new report and when the form goes away; without it the parent would go on
    // believing that a form no longer there holds unsaved text.
    return () => onTyped(false);
  }, [tags.unsaved, onTyped]);
  return (
    <form onSubmit={tags.submit}>
      <ActionError of={tags} />
      <Group gap="xs">
        <TextInput
          aria-label="Tags"
          placeholder="e.g. school-programme, outreach"
          w={260}
          {...tags.field('tags')}
        />
        <Button type="submit" size="xs" variant="default" disabled={isSame} loading={tags.busy}>
          Save tags
        </Button>
        <Text size="xs" c="dimmed">
          Separate with commas
        </Text>
      </Group>
    </form>
  );
}

/*
 * Shows the on-call list for one date and, for those who may manage it, the steps that move an
 * entry along. An entry starts as scheduled, can be called out, and is then released, after which
 * its hours are shown; it can also be stood down or removed while still scheduled. The four
 * actions and the add dialog share one loaded ladder and ask it to reload. A callout also leaves a
 * notice above the list.
 */
import { Autocomplete, Button, Group, Select, Text } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { useState } from 'react';
import { idOf } from '#core/kit/answers';
import { formatDay } from '#core/kit/dates';
import { ActionErrors } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLive } from '#ui/data/useLive';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { DateInput } from '#ui/inputs/DateInput';
import { type FoundStaff, StaffSearch } from '#ui/inputs/StaffSearch';
import { PageCard } from '#ui/page/PageCard';
import { Row, Rows } from '#ui/page/Rows';
import { onCallDay } from '../services/onCallDay';
import {
  type OnCallEntry,
  ROSTERS,
  rosterService,
  staffingLiveUpdates,
  type UnitType,
} from '../services/rosterService';
import { useRosterClock } from '../services/useRosterClock';
import { ON_CALL_TIERS } from '../vocabulary';
import { NoticeBar } from './NoticeBar';
import { calloutText, onCallLine, onCallName, roleSuggestions } from './onCallRules';
import type { Notice } from './rosterRules';

/**
 * Everything is optional: without a unit the panel still lists the date, and entries added from it
 * carry no unit.
 */
interface OnCallLadderPanelProps {
  unitId?: string;
  unitType?: UnitType;
  canManage?: boolean;
  unitNames?: ReadonlyMap<string, string>;
}

/**
 * The dialog gets its date from the panel and doesn't let the user change it, so an entry lands on
 * the list that is being looked at.
 */
interface AddDialogProps {
  date: string;
  unit: { unitId?: string; unitType?: UnitType };
  roles: readonly string[];
  reload: LoadedState<unknown>;
  onClose: () => void;
}

function AddOnCallDialog({ date, unit, roles, reload, onClose }: AddDialogProps) {
  // Tier is held as text because the select works with strings; it is turned back into a number
  // when sent.
  const draft = useDraft({
    first: { tier: '1', staff: null as FoundStaff | null, role: '' },
    check: ({ staff }) => (staff ? {} : { staff: 'Choose who is on call.' }),
    // The unit goes along only when it has an id. The panel fills in 'ward' as the default type,
    // so without this test an entry with no unit would be sent as belonging to a ward. A role of
    // spaces only is dropped.
    save: ({ tier, staff, role }) =>
      rosterService.scheduleOnCall({
        onCallDate: date,
        tier: Number(tier),
        staffId: idOf(staff),
        ...(unit.unitId && unit),
        ...(role.trim() && { role: role.trim() }),
      }),
    done: 'On the list',
    reload,
    onDone: onClose,
  });
  return (
    <FormDialog
      title="Add somebody on call"
      sub={`From the evening of ${formatDay(date)} until the next morning`}
      draft={draft}
      submit="Add to list"
      onClose={onClose}
    >
      <Select
        label="Tier"
        mb="sm"
        allowDeselect={false}
        data={ON_CALL_TIERS.map(({ value, label }) => ({ value: String(value), label }))}
        {...draft.field('tier')}
      />
      <StaffSearch label="Staff" required placeholder="Search staff…" mb="sm" {...draft.field('staff')} />
      <Autocomplete
        label="Role (optional)"
        placeholder="e.g. scrub"
        maxLength={48}
        data={[...roles]}
        mb="md"
        {...draft.field('role')}
      />
    </FormDialog>
  );
}

/** Who is rung in which order on one date. */
export function OnCallLadderPanel(props: OnCallLadderPanelProps) {
  const { unitId, unitType = 'ward', canManage = true, unitNames = new Map<string, string>() } = props;
  const { now, morning } = useRosterClock();
  // The date of the list in force now, worked out from the clock and the hour of morning together,
  // since a list runs from one evening into the next morning.
  const present = onCallDay(now, morning);
  // A page that stays open goes on to the next list by itself.
  const [chosen, setDate] = useState<string>();
  // `??` replaces only an unset choice. Clearing the date field stores an empty string, which
  // stays empty: nothing is loaded, Add is disabled and the panel asks for a date instead of
  // jumping back to the current list.
  const date = chosen ?? present;
  const [isAdding, setAdding] = useState(false);
  const [notice, setNotice] = useState<Notice>();
  const prompt = usePrompt();
  // Only the date is sent with the request. The unit props matter when adding, and the unit names
  // when describing an entry.
  const ladder = useLoaded({
    choice: [date],
    load: signal => rosterService.getOnCallLadder({ date }, signal),
    changes: [ROSTERS],
    when: date !== '',
  });
  // Refreshes on live staffing updates, and is also given an interval of 60,000 ms, one minute.
  useLive(staffingLiveUpdates, { refresh: ladder.reload, every: 60_000 });

  // The answer says whether calling the person in freed a shift they were rostered on. That makes
  // the notice a warning, as there is now a gap to fill; otherwise it is plain information.
  const callOut = useAction((entry: OnCallEntry) => rosterService.recordCallout(entry._id), {
    reload: ladder,
    done: false,
    onDone: result => setNotice({ kind: result.vacatedSlot ? 'warn' : 'info', text: calloutText(result) }),
  });
  // Runs straight from its button without a question, unlike the three steps offered on a
  // scheduled entry.
  const release = useAction((entry: OnCallEntry) => rosterService.releaseFromCallout(entry._id), {
    reload: ladder,
    done: 'Released',
  });
  const standDown = useAction((entry: OnCallEntry) => rosterService.standDownOnCall(entry._id), {
    reload: ladder,
    done: 'Stood down',
  });
  const remove = useAction((entry: OnCallEntry) => rosterService.removeOnCall(entry._id), {
    reload: ladder,
    done: 'Off the list',
  });
  // What is pressed for somebody else meanwhile would come to nothing.
  const isBusy = [callOut, release, standDown, remove].some(({ busy }) => busy);

  // Asks first and starts the action only on a yes, so declining leaves no trace in the action's
  // state. The last argument is a fixed tuple of title, message, button label and whether the step
  // is shown as dangerous.
  const askAnd = async (
    action: typeof remove | typeof callOut,
    entry: OnCallEntry,
    [title, message, confirmLabel, danger]: readonly [string, string, string, boolean],
  ) => {
    if (await prompt.confirm({ title, message, confirmLabel, danger })) await action.run(entry);
  };
  const nameIn = (entry: OnCallEntry) => entry.name || 'this person';

  // The order of the tests matters. A release time is looked at before the status, so a released
  // entry shows its hours even if its status still reads as called out. Any status other than
  // called out or scheduled offers no buttons.
  const actions = (entry: OnCallEntry) => {
    const look = { size: 'xs', variant: 'default', disabled: isBusy } as const;
    if (!canManage) return null;
    // Missing hours count as zero, and one decimal is always shown: 7.25 hours or more rounds to
    // tenths, and no hours at all reads "0.0h".
    if (entry.releasedAt) return <Text size="sm">{(entry.hoursWorked ?? 0).toFixed(1)}h</Text>;
    if (entry.status === 'called_out')
      return (
        <Button {...look} onClick={() => release.run(entry)}>
          Release
        </Button>
      );
    if (entry.status !== 'scheduled') return null;
    // All three steps go through `askAnd`. Calling in is not marked as dangerous; standing down
    // and removing are.
    return (
      <Group gap="xs" wrap="nowrap">
        <Button
          {...look}
          onClick={() =>
            askAnd(callOut, entry, [
              `Record that ${nameIn(entry)} was called in?`,
              'If they are rostered on a shift in the next few hours, it will be freed and added to the uncovered list.',
              'Record callout',
              false,
            ])
          }
        >
          Called in
        </Button>
        <Button
          {...look}
          onClick={() =>
            askAnd(standDown, entry, [
              `Stand ${nameIn(entry)} down?`,
              'They come off the on-call ladder for this date and will not be rung.',
              'Stand down',
              true,
            ])
          }
        >
          Stand down
        </Button>
        <Button
          {...look}
          color="red"
          variant="subtle"
          onClick={() =>
            askAnd(remove, entry, [
              `Remove ${nameIn(entry)} from the on-call list?`,
              'They stay on the roster — this only takes them off the ladder for this date.',
              'Remove',
              true,
            ])
          }
        >
          Remove
        </Button>
      </Group>
    );
  };

  return (
    <PageCard
      flush
      title="On call"
      tools={
        <Group gap="sm">
          <Text size="sm" c="gray.7">
            {date === present ? 'On call now' : `On call now: the list of ${formatDay(present)}`}
          </Text>
          <DateInput
            aria-label="Date of the on-call list"
            max=""
            w={150}
            value={date}
            onChange={event => setDate(event.target.value)}
          />
          {canManage && (
            <Button
              size="sm"
              variant="default"
              leftSection={<IconPlus size={16} />}
              disabled={!date}
              onClick={() => setAdding(true)}
            >
              Add
            </Button>
          )}
        </Group>
      }
    >
      <ActionErrors of={[callOut, release, standDown, remove]} />
      {notice && <NoticeBar of={notice} onClose={() => setNotice(undefined)} />}
      <Loaded
        from={ladder}
        failed="Who is on call could not be loaded."
        empty="Nobody is on call for this date."
        waiting="Choose a date"
      >
        {entries => (
          <Rows label={`On call from the evening of ${formatDay(date)}`} rows={entries}>
            {entry => (
              <Row
                key={entry._id}
                icon={
                  <Text fw={700} w={24} ta="center" aria-hidden>
                    {entry.tier}
                  </Text>
                }
                title={onCallName(entry)}
                detail={[onCallLine(entry, unitNames), entry.phone].filter(Boolean).join(' · ')}
                critical={entry.status === 'called_out' && !entry.releasedAt}
              >
                {actions(entry)}
              </Row>
            )}
          </Rows>
        )}
      </Loaded>
      {isAdding && (
        <AddOnCallDialog
          date={date}
          unit={{ unitId, unitType }}
          roles={roleSuggestions(ladder.data ?? [])}
          reload={ladder}
          onClose={() => setAdding(false)}
        />
      )}
    </PageCard>
  );
}

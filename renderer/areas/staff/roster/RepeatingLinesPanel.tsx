/*
 * Lists a unit's repeating shift patterns and lets an editor create, change, retire and try them
 * out. The parent supplies the loaded lines, and the same state is given to the save and retire
 * actions as what to reload, so the list catches up after a change. A stored pattern is turned
 * into a grid to be shown or edited, and back into a pattern on saving. The dry run stands apart:
 * it asks the server what the patterns would fill in the period and puts the answer in a notice.
 */
import { Button, Group, Select, TextInput, UnstyledButton } from '@mantine/core';
import { useState } from 'react';
import { ActionErrors } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import type { LoadedState } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { usePrompt } from '#ui/dialogs/usePrompt';
import {
  type LinePreview,
  type RosterLine,
  rosterService,
  type ShiftDefinition,
  type UnitType,
} from '../services/rosterService';
import { LineMembersPanel } from './LineMembersPanel';
import { LinePatternGrid } from './LinePatternGrid';
import { gridToPattern, LINE_CYCLE_WEEKS, lineSummary, patternToGrid, resizeGrid } from './lineRules';
import { NoticeBar } from './NoticeBar';
import { countOf, shortDay } from './rosterRules';

interface RepeatingLinesPanelProps {
  unitId: string;
  unitType?: UnitType;
  unitName?: string;
  shiftDefs: readonly ShiftDefinition[];
  /**
   * Without a period there is nothing to try the patterns on, and the preview button is not drawn.
   */
  periodId?: string;
  /**
   * Counts as true when left out, so a read-only caller has to pass false.
   */
  canEdit?: boolean;
  /** Those of the unit. */
  lines: LoadedState<RosterLine[]>;
}

/**
 * The panel spreads its own props into the dialog, so unit and shifts are passed on unchanged.
 * Without a line the dialog creates one; with a line it changes that one.
 */
interface LineDialogProps extends Omit<RepeatingLinesPanelProps, 'lines'> {
  line?: RosterLine;
  reload: LoadedState<unknown>;
  onClose: () => void;
}

function LineDialog({
  line,
  unitId,
  unitType = 'ward',
  unitName,
  shiftDefs,
  reload,
  onClose,
}: LineDialogProps) {
  // The length of the cycle is not kept as a field of its own: grid.length is the number of weeks,
  // both in the select and in what is saved, so the two cannot disagree. A new line begins as an
  // empty grid of one week.
  const draft = useDraft({
    first: {
      name: line?.name ?? '',
      grid: patternToGrid(line?.pattern ?? [], line?.cycleWeeks ?? 1),
    },
    // A grid with nothing but days off turns into an empty pattern and is refused, as is a name
    // made of spaces.
    check: ({ name, grid }) => ({
      ...(!name.trim() && { name: 'Give the line a name.' }),
      ...(gridToPattern(grid).length === 0 && { grid: 'A line needs at least one worked shift.' }),
    }),
    // Unit and unit type are sent only on creation. A change sends name, cycle and pattern, so
    // editing cannot move a line to another unit.
    save: ({ name, grid }) => {
      const body = { name: name.trim(), cycleWeeks: grid.length, pattern: gridToPattern(grid) };
      return line
        ? rosterService.updateTemplate(line._id, body)
        : rosterService.createTemplate({ ...body, unitId, unitType });
    },
    done: 'Line saved',
    reload,
    onDone: onClose,
  });
  const { grid } = draft.values;
  // LinePatternGrid is not given the field's error, so the message is taken out here and drawn
  // below the grid.
  const { error } = draft.field('grid');
  return (
    <FormDialog
      title={line ? `Change ${line.name}` : 'New line'}
      size={760}
      draft={draft}
      submit={line ? 'Save line' : 'Create line'}
      onClose={onClose}
    >
      <Group grow align="start" mb="sm">
        <TextInput
          label="Name"
          withAsterisk
          maxLength={96}
          placeholder={`e.g. ${unitName || 'Unit'} — Line A`}
          {...draft.field('name')}
        />
        <Select
          label="Repeats every"
          allowDeselect={false}
          data={LINE_CYCLE_WEEKS.map(weeks => ({ value: String(weeks), label: countOf(weeks, 'week') }))}
          value={String(grid.length)}
          onChange={weeks => draft.change({ grid: resizeGrid(grid, Number(weeks)) })}
        />
      </Group>
      <LinePatternGrid grid={grid} shiftDefs={shiftDefs} onChange={next => draft.change({ grid: next })} />
      {error && (
        <p className="ro-problem" data-problem tabIndex={-1}>
          {error}
        </p>
      )}
      <p className="ro-hint">Pick a shift for each day worked; leave the rest as · for days off.</p>
    </FormDialog>
  );
}

/**
 * Keeps the notice short when a dry run skips many shifts.
 */
const MOST_SKIPPED = 8;

/**
 * Turns the server's answer into what NoticeBar shows. When cellsDue is 0 or absent, the "of … the
 * patterns call for" part is dropped and only the number placed remains.
 */
function previewNotice({ placed, cellsDue, skipped }: LinePreview) {
  const due = cellsDue ? ` of ${cellsDue} the patterns call for` : '';
  const left = skipped
    .slice(0, MOST_SKIPPED)
    .map(({ shiftDate, detail }) => `${shortDay(shiftDate)}: ${detail}`);
  // With 11 skipped shifts the first 8 are written out and the last row reads "…and 3 more"; with
  // exactly 8 no such row is added.
  const more = skipped.length > MOST_SKIPPED ? [`…and ${skipped.length - MOST_SKIPPED} more`] : [];
  return {
    kind: 'info' as const,
    text: `${countOf(placed)} would be filled${due}`,
    detail: ['Nothing has been changed — this is a dry run.', ...left, ...more].join('\n'),
  };
}

/** Patterns that people's weeks are arranged around; a new roster begins with them. */
export function RepeatingLinesPanel(props: RepeatingLinesPanelProps) {
  const { lines, shiftDefs, periodId, canEdit = true } = props;
  // Holds a single id, so opening one line closes the one before; '' means that none is open.
  const [openId, setOpenId] = useState('');
  // A line opens the dialog filled in, 'new' opens it blank, and undefined keeps it closed.
  const [edited, setEdited] = useState<RosterLine | 'new'>();
  const [preview, setPreview] = useState<LinePreview>();
  const prompt = usePrompt();
  // The server is called only after a yes; a no simply ends the action without an error. One
  // action serves all the rows, so while it is busy the Retire button of each row is disabled, not
  // just that of the line concerned.
  const retire = useAction(
    async (line: RosterLine) => {
      const isMeant = await prompt.confirm({
        title: `Retire ${line.name}?`,
        message:
          'Everyone is stood down from the line and it stops placing shifts. Shifts already generated from it are left alone, and keep their link back to it so past rosters stay explainable.',
        confirmLabel: 'Retire line',
        danger: true,
      });
      if (isMeant) await rosterService.deleteTemplate(line._id);
    },
    { reload: lines },
  );
  // The result goes into state through onDone and is shown until the notice is closed. The '' only
  // satisfies the parameter's type, since the button that runs this is drawn only when there is a
  // periodId.
  const look = useAction(() => rosterService.previewTemplates(periodId ?? ''), {
    done: false,
    onDone: setPreview,
  });
  // Has to stay below the hooks: React needs the same hooks in the same order on each render, and
  // the shift definitions may go from none to some while the panel is mounted.
  if (shiftDefs.length === 0)
    return <p className="ro-hint">Define the facility's shifts first — a pattern is built out of them.</p>;
  return (
    <>
      <ActionErrors of={[retire, look]} />
      {preview && <NoticeBar of={previewNotice(preview)} onClose={() => setPreview(undefined)} />}
      <Loaded
        from={lines}
        failed="The repeating patterns could not be loaded."
        empty="No repeating patterns yet. Without one, every shift starts unassigned and has to be filled by hand."
      >
        {rows => (
          <ul className="ui-rows" aria-label="Repeating patterns">
            {rows.map(line => {
              // Compared by id and not by object, so an open line stays open when a reload brings
              // new objects.
              const isOpen = openId === line._id;
              return (
                <li key={line._id}>
                  <div className="ro-line">
                    <UnstyledButton aria-expanded={isOpen} onClick={() => setOpenId(isOpen ? '' : line._id)}>
                      <b>{line.name}</b> <small>{lineSummary(line)}</small>
                    </UnstyledButton>
                    {canEdit && (
                      <>
                        <Button size="xs" variant="default" onClick={() => setEdited(line)}>
                          Edit
                        </Button>
                        <Button
                          size="xs"
                          variant="subtle"
                          color="red"
                          disabled={retire.busy}
                          onClick={() => retire.run(line)}
                        >
                          Retire
                        </Button>
                      </>
                    )}
                  </div>
                  {isOpen && (
                    <>
                      <LinePatternGrid
                        grid={patternToGrid(line.pattern, line.cycleWeeks)}
                        shiftDefs={shiftDefs}
                      />
                      <LineMembersPanel template={line} canEdit={canEdit} />
                    </>
                  )}
                </li>
              );
            })}
          </ul>
        )}
      </Loaded>
      {canEdit && (
        <Group gap="sm" m="sm">
          <Button size="xs" variant="default" onClick={() => setEdited('new')}>
            New line
          </Button>
          {periodId && (lines.data?.length ?? 0) > 0 && (
            <Button size="xs" variant="default" loading={look.busy} onClick={() => look.run()}>
              Preview on this period
            </Button>
          )}
        </Group>
      )}
      {edited && (
        <LineDialog
          {...props}
          line={edited === 'new' ? undefined : edited}
          reload={lines}
          onClose={() => setEdited(undefined)}
        />
      )}
    </>
  );
}

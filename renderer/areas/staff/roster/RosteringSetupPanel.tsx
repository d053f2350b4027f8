/*
 * Leads a unit through what rostering needs: shift times for the facility, staffing needs for the
 * unit, then optional patterns and auto-fill weights. The panel takes definitions, requirements
 * and rights from the board's store and loads only the repeating patterns itself. The steps are
 * not locked behind each other; their ticks just reflect what data exists. While the standard
 * shift times are missing or incomplete, StandardShifts offers to create them, and reloading the
 * definitions then moves the panel on.
 */
import { Alert, Button, Group, Select, Text } from '@mantine/core';
import { IconCircle, IconCircleCheckFilled } from '@tabler/icons-react';
import { type ReactNode, useState } from 'react';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { ROSTERS, rosterService } from '../services/rosterService';
import { OptimiserWeightsPanel } from './OptimiserWeightsPanel';
import { RepeatingLinesPanel } from './RepeatingLinesPanel';
import { countOf, UNIT_WORDS } from './rosterRules';
import { ShiftDefinitionsEditor } from './ShiftDefinitionsEditor';
import { StaffingRequirementsEditor } from './StaffingRequirementsEditor';
import type { RosterBoardStore } from './useRosterBoard';
import { computerZone, DEFAULT_SHIFT_DEFINITIONS, zonesToOffer } from './zoneRules';
import './setup.css';

/**
 * A card whose title carries a tick or an empty circle. The label on the icon says the same in
 * words, so the state does not depend on seeing the picture.
 */
const Step = ({ title, done, children }: { title: string; done: boolean; children: ReactNode }) => {
  const Icon = done ? IconCircleCheckFilled : IconCircle;
  return (
    <PageCard
      flush
      title={
        <Group gap={8} component="span">
          <Icon
            size={18}
            className="ro-tick"
            data-done={done || undefined}
            aria-label={done ? 'Done' : 'To do'}
          />
          {title}
        </Group>
      }
    >
      {children}
    </PageCard>
  );
};

/** The standard set, for a facility that has no shift times yet. */
function StandardShifts({ board, word }: { board: RosterBoardStore; word: string }) {
  const { definitions } = board;
  // Empty means that nobody has picked a zone yet, which lets the facility's zone take over as
  // soon as it has loaded.
  const [chosen, setChosen] = useState('');
  const facility = useLoaded({ load: signal => rosterService.getFacilityTimezone({}, signal) });
  // The service can return a timezone that is not configured. That one is not taken as known, but
  // it is still passed to the list of choices below.
  const known = facility.data?.configured ? facility.data.timezone : '';
  // A choice made here wins, then the facility's configured zone, then that of this computer. With
  // Europe/Paris configured on a computer in Europe/London, Paris is preselected until somebody
  // picks another.
  const zone = chosen || known || computerZone();
  const create = useAction(
    async () => {
      // Codes that exist already are skipped, which makes a second run harmless. If a run breaks
      // off after creating two shifts, the next one creates just the rest.
      const have = new Set((definitions.data ?? []).map(({ code }) => code));
      // One after the other, so the first failure stops the run and leaves the earlier shifts in
      // place. The zone comes last in the object and so overrides any in the standard shift.
      for (const shift of DEFAULT_SHIFT_DEFINITIONS)
        if (!have.has(shift.code)) await rosterService.createShiftDefinition({ ...shift, timezone: zone });
    },
    { reload: definitions, done: 'Shift times created', failed: 'Could not create the standard shifts.' },
  );
  // The warning waits until loading has ended; otherwise it would flash up before the facility's
  // zone is known.
  return (
    <div className="ro-standard">
      <ActionError of={create} />
      {!facility.loading && !known && (
        <Alert color="yellow" mb="sm">
          No facility timezone is set, so this defaults to this computer’s zone. Check it before creating
          shifts, and set the facility's timezone in Settings so every ward agrees.
        </Alert>
      )}
      <Group align="end" gap="sm">
        <Select
          label={`Times are the ${word} clock in`}
          allowDeselect={false}
          data={zonesToOffer(zone, facility.data?.timezone ?? '')}
          value={zone}
          onChange={value => setChosen(value ?? '')}
        />
        <Button loading={create.busy} onClick={() => create.run()}>
          Create standard shifts
        </Button>
      </Group>
    </div>
  );
}

/** What a unit needs before it can have a roster, and what makes the next one easier. */
export function RosteringSetupPanel({ board }: { board: RosterBoardStore }) {
  const { unit, abilities, definitions, requirements, period } = board;
  const [showsWeights, setShowsWeights] = useState(false);
  // Loaded here and not inside the patterns panel, because the tick of step 3 needs the result
  // too. It waits until a unit is chosen and follows its id.
  const lines = useLoaded({
    choice: [unit.id],
    load: signal => rosterService.getTemplates({ unitId: unit.id }, signal),
    changes: [ROSTERS],
    when: unit.id !== '',
  });
  const word = UNIT_WORDS[unit.type];
  // Before loading ends both lists count as empty and their steps as not done. The hint and the
  // standard set below therefore also check definitions.data, so that nobody is told there are no
  // shifts while they are still on their way.
  const shifts = definitions.data ?? [];
  const needs = requirements.data ?? [];
  // Only the two required steps count; patterns and weights never hold a unit back.
  const isSetUp = shifts.length > 0 && needs.length > 0;
  // After a run that broke off some of the standard set is missing.
  const isHalfMade =
    shifts.length > 0 &&
    shifts.length < DEFAULT_SHIFT_DEFINITIONS.length &&
    shifts.every(({ code }) => DEFAULT_SHIFT_DEFINITIONS.some(each => each.code === code));
  // The default for shift times added in the editor: the zone of the first definition that has
  // one, so that new times agree with those already there.
  const zone = shifts.find(({ timezone }) => timezone)?.timezone || computerZone();
  // The standard set is offered in two cases: with no shift times at all, or with fewer than the
  // standard number, all of them carrying standard codes. A single code of the facility's own ends
  // the offer, since the facility then has its own scheme.
  return (
    <div className="ro-setup">
      <div>
        <Text fw={600}>
          {isSetUp ? 'Rostering setup' : 'Set up rostering'}
          {unit.name && ` for ${unit.name}`}
        </Text>
        <Text size="sm" c="gray.7">
          {isSetUp
            ? `Set up: ${countOf(shifts.length, 'shift time')} and ${countOf(needs.length, 'staffing need')} for this ${word}. Changes here apply the next time shifts are generated.`
            : `Two things are needed before a roster can be made: the facility's shift times (step 1) and how many staff this ${word} needs on each shift (step 2).`}
        </Text>
        {unit.type === 'theatre' && (
          <Text size="sm" c="gray.7">
            A theatre session puts staff in the department for the day. Case teams are built per case on the
            theatre case screen, and only staff rostered here can be added to one — so an unrostered theatre
            means no case can be staffed.
          </Text>
        )}
      </div>
      <Step title="1 · Shift times (the whole facility)" done={shifts.length > 0}>
        {shifts.length > 0 && (
          <ShiftDefinitionsEditor
            shiftDefs={shifts}
            canEdit={abilities.canEditShiftDefs}
            canDelete={abilities.canDeleteShiftDefs}
            defaultTimezone={zone}
            reload={definitions}
          />
        )}
        {definitions.data && shifts.length === 0 && (
          <p className="ro-hint">
            None defined yet. The standard set matches the Morning / Afternoon / Night shifts this tab already
            uses.
            {!abilities.canEditShiftDefs &&
              " An administrator has to define this facility's shifts before a roster can be built."}
          </p>
        )}
        {definitions.data && abilities.canEditShiftDefs && (shifts.length === 0 || isHalfMade) && (
          <StandardShifts board={board} word={word} />
        )}
      </Step>
      <Step
        title={`2 · How many staff ${unit.name || `this ${word}`} needs on each shift`}
        done={needs.length > 0}
      >
        <StaffingRequirementsEditor
          unitId={unit.id}
          unitType={unit.type}
          canEdit={abilities.canEditRequirements}
        />
      </Step>
      <Step title="3 · Repeating patterns (optional)" done={(lines.data?.length ?? 0) > 0}>
        <p className="ro-hint">
          A pattern is the line a nurse's life is arranged around — four on and four off, or every second
          weekend. Generating applies these first, so what the pattern covers is decided here rather than left
          to be filled by hand.
        </p>
        <RepeatingLinesPanel
          key={unit.id}
          unitId={unit.id}
          unitType={unit.type}
          unitName={unit.name}
          shiftDefs={shifts}
          periodId={period?._id}
          canEdit={abilities.canManageTemplates}
          lines={lines}
        />
      </Step>
      {abilities.canGenerate && (
        <Step title="4 · Auto-fill preferences (optional, advanced)" done>
          <p className="ro-hint">
            Generating fills open shifts by itself, hardest first. These weights decide what it favours when
            it cannot have everything: fair nights and weekends, days off asked for, the same faces on the
            unit.{' '}
            <Button size="compact-xs" variant="subtle" onClick={() => setShowsWeights(!showsWeights)}>
              {showsWeights ? 'Hide' : 'Show'}
            </Button>
          </p>
          {showsWeights && (
            <OptimiserWeightsPanel periodId={period?._id} canEdit={abilities.canEditWeights} />
          )}
        </Step>
      )}
    </div>
  );
}

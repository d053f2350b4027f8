/*
 * Shows the hospital's vaccine schedule grouped by age, with summary figures above it, and lets
 * those who may change it switch doses on and off, edit, add or remove them. Rows are drawn from
 * the loaded schedule, and switching or removing a dose goes to the service and then reloads it,
 * so what is seen follows the stored state. One piece of state says which dose the editor is open
 * for. Creating plans for existing babies is a separate action whose counts are put into a
 * closable message.
 */
import { Alert, Button, Switch, Text } from '@mantine/core';
import { useState } from 'react';
import { asNumber, type Fields, listOf } from '#core/kit/answers';
import { Tag } from '#ui/badges/Tag';
import { vocabulary } from '#ui/badges/vocabulary';
import { ActionErrors } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { PageCard } from '#ui/page/PageCard';
import { StatTiles } from '#ui/page/StatTiles';
import { groupByAgeLabel } from '../../services/doseStatus';
import { type FacilityScheduleDose, immunizationService } from '../../services/immunizationService';
import { DoseEditor } from './DoseEditor';
import { ownAge } from './scheduleRules';

const DOSE_SOURCE_LABELS = vocabulary({
  who: ['WHO', 'neutral'],
  hospital: ['This hospital', 'info'],
  legacy: ['Older catalog', 'neutral'],
});

/**
 * The trim matters when the dose number is empty, as the joining space would otherwise stay at the
 * end of labels and messages.
 */
const nameOf = ({ vaccineName, doseNumber }: FacilityScheduleDose) => `${vaccineName} ${doseNumber}`.trim();

/**
 * The pieces carry their own punctuation and are joined without a separator. With 40 checked, 3
 * updated, 12 created, 5 linked and 2 failed it reads "Checked 40 babies: 3 got new doses (12 in
 * all), 5 earlier doses matched to their plans. 2 could not be updated (no date of birth?)." With
 * nothing linked or failed, the first piece is followed directly by the full stop.
 */
function plansText(answer: Partial<Fields>): string {
  // A count missing from the answer is read as 0, so the sentence stays whole.
  const count = (name: string) => asNumber(answer[name]) ?? 0;
  const failed = listOf(answer.failed).length;
  const linked = count('recordsLinked');
  return [
    `Checked ${count('babiesChecked')} babies: ${count('childrenUpdated')} got new doses (${count('dosesCreated')} in all)`,
    linked > 0 && `, ${linked} earlier doses matched to their plans`,
    failed > 0 && `. ${failed} could not be updated (no date of birth?)`,
    '.',
  ]
    .filter(Boolean)
    .join('');
}

/**
 * The Set drops a site equal to the route, so "Oral" in both is shown once. The two ages are
 * compared with undefined because 0 is a real age, the day of birth, and a plain truth test would
 * hide it. The filter then removes whatever is empty, so no separator stands alone.
 */
const detailOf = (dose: FacilityScheduleDose) =>
  [
    ...new Set([dose.route, dose.site]),
    dose.ageRangeMaxDays !== undefined && `give by ${ownAge(dose.ageRangeMaxDays)}`,
    dose.ageInDaysOverride !== undefined && `moved from ${ownAge(dose.defaultAgeInDays)}`,
    dose.source === 'hospital' && dose.vaccineCode && `CVX ${dose.vaccineCode}`,
    dose.notes,
  ]
    .filter(Boolean)
    .join(' · ');

/**
 * The item's code stands in when it has no name. A vial size is mentioned only above 1: with 10
 * the text ends in "10 doses per vial", with 1 or none the name stands alone.
 */
const linkOf = ({ stockDrugCode, stockName, dosesPerUnit = 1 }: FacilityScheduleDose) =>
  stockDrugCode
    ? `${stockName || stockDrugCode}${dosesPerUnit > 1 ? ` · ${dosesPerUnit} doses per vial` : ''}`
    : 'Not linked to pharmacy';

/** The doses that every baby born here gets on its plan. */
export function ScheduleTab({ mayChange }: { mayChange: boolean }) {
  const schedule = useLoaded({
    load: signal => immunizationService.getFacilitySchedule(signal),
    changes: ['immunization'],
  });
  const stock = useLoaded({ load: signal => immunizationService.getVaccineStock('', signal), every: 0 });
  // Undefined keeps the editor closed, 'new' opens it for adding, and a dose opens it for that
  // dose.
  const [edited, edit] = useState<FacilityScheduleDose | 'new'>();
  const [showsOlder, setShowsOlder] = useState(false);
  const [result, setResult] = useState('');
  const prompt = usePrompt();
  // Shared by all rows, so while one switch is being saved the others are disabled too. The switch
  // shows the loaded isEnabled and not the click, so it moves once the reload brings the new
  // value.
  const switching = useAction(
    async (dose: FacilityScheduleDose, isEnabled: boolean) => {
      // Sends isEnabled alone; the other settings of the dose aren't part of the call.
      await immunizationService.updateFacilitySetting(dose._id, { isEnabled });
      return `${nameOf(dose)} ${isEnabled ? 'added to' : 'taken off'} the schedule for new babies.`;
    },
    { done: text => text, failed: 'Could not change this dose.', reload: schedule },
  );
  const removing = useAction(
    async (dose: FacilityScheduleDose) => {
      // The vaccine is marked inactive through the ordinary update and no delete is sent.
      await immunizationService.updateFacilityVaccine(dose._id, { isActive: false });
      return `${nameOf(dose)} removed. Babies who already have it on their plan keep it.`;
    },
    { done: text => text, failed: 'Could not remove this vaccine.', reload: schedule },
  );
  // The outcome is too long for a passing notice, so the counts go into the result text, which
  // stays on the page until it is closed or a later run replaces it.
  const creating = useAction(() => immunizationService.generatePlansForExistingBabies(), {
    done: false,
    failed: 'Could not create plans.',
    onDone: answer => setResult(plansText(answer)),
  });
  const createPlans = async () => {
    const isMeant = await prompt.confirm({
      title: 'Create plans for existing babies?',
      message:
        'Give every baby registered here (under 6 years) who has no plan, or only part of one, the current schedule? Doses already given are matched to their plan. Nothing is removed, and running it again changes nothing.',
      confirmLabel: 'Create plans',
    });
    if (isMeant) await creating.run();
  };
  // Handed to the editor only for doses the hospital added itself. Doses from other sources can be
  // switched off but not removed here.
  const remove = async (dose: FacilityScheduleDose) => {
    const isMeant = await prompt.confirm({
      title: `Remove ${nameOf(dose)} from the schedule?`,
      message: 'Babies born from now on do not get it. Those who have it on their plan keep it.',
      confirmLabel: 'Remove from schedule',
      danger: true,
    });
    // Declining leaves the editor open with whatever was typed in it.
    if (!isMeant) return;
    // The editor closes before the removal starts, so nobody can go on editing a dose that is
    // about to leave the list. If the removal fails, the error shows on the page itself.
    edit(undefined);
    await removing.run(dose);
  };

  // Until the schedule has loaded this is an empty list, so everything derived below works without
  // further checks.
  const doses = schedule.data?.list ?? [];
  // Only older doses that are off are set apart. One that is switched on moves up into its age
  // group after the reload, and goes back when it is switched off.
  const older = doses.filter(dose => dose.source === 'legacy' && !dose.isEnabled);
  // Both lists hold the same objects out of doses, so includes can compare by identity, and each
  // dose lands in exactly one of the two.
  const groups = groupByAgeLabel(doses.filter(dose => !older.includes(dose)));
  // Gives undefined while the schedule is still loading, and null when loading failed or the
  // summary has no such number. Data is looked at first, so an error beside loaded data doesn't
  // blank the figures.
  const figure = (name: string) => {
    if (!schedule.data) return schedule.error ? null : undefined;
    return asNumber(schedule.data.summary[name]) ?? null;
  };
  // Draws the rows of the age groups and of the older catalog alike. Without mayChange the switch
  // is disabled and the edit button left out, so the row can only be read.
  const row = (dose: FacilityScheduleDose) => (
    <li key={dose._id} data-state={dose.isEnabled ? 'on' : 'off'}>
      <Switch
        aria-label={`${nameOf(dose)} in schedule`}
        checked={dose.isEnabled}
        disabled={!mayChange || switching.busy}
        onChange={event => void switching.run(dose, event.currentTarget.checked)}
      />
      <span className="vx-what">
        <b>{dose.vaccineName}</b> {dose.doseNumber} <DOSE_SOURCE_LABELS.Badge of={dose.source} />
        {dose.isEnabled && <Tag color="neutral">{dose.isMandatory ? 'Mandatory' : 'Optional'}</Tag>}
      </span>
      <span className="vx-detail">{detailOf(dose)}</span>
      <span className="vx-detail">{linkOf(dose)}</span>
      {mayChange && (
        <Button
          size="compact-sm"
          variant="default"
          aria-label={`Edit ${nameOf(dose)}`}
          onClick={() => edit(dose)}
        >
          Edit
        </Button>
      )}
    </li>
  );
  // The editor at the end is mounted only while edited is set, so each opening starts with a new
  // draft.
  return (
    <>
      <StatTiles
        flat
        tiles={[
          { label: 'Doses in schedule', value: figure('enabled') },
          { label: 'Mandatory', value: figure('mandatory') },
          { label: 'Linked to pharmacy', value: figure('stockLinked') },
          { label: 'Added by this hospital', value: figure('hospitalAdded') },
        ]}
      />
      <ActionErrors of={[switching, removing, creating]} />
      {result && (
        <Alert color="good" mb="md" withCloseButton onClose={() => setResult('')} role="status">
          {result}
        </Alert>
      )}
      <PageCard
        flush
        title="Schedule"
        tools={
          mayChange && (
            <div className="vd-tools">
              <Button variant="default" loading={creating.busy} onClick={createPlans}>
                Create plans for existing babies
              </Button>
              <Button onClick={() => edit('new')}>+ Add a vaccine</Button>
            </div>
          )
        }
      >
        <p className="vx-note">
          New babies get this schedule as their vaccine plan when their birth is registered. Changes here
          apply to babies registered from now on — babies who already have a plan keep their dates.
        </p>
        <Loaded
          from={schedule}
          failed="Could not load the vaccine schedule."
          isEmpty={({ list }) => list.length === 0}
          empty="The schedule has no doses yet"
        >
          {() => (
            <>
              {groups.map(({ label, items }) => (
                <section key={label} className="vx-age vx-schedule" aria-label={label}>
                  <h3>
                    {label}
                    <Text size="xs" c="gray.7" fw={400}>
                      {items.filter(dose => dose.isEnabled).length} of {items.length} on
                    </Text>
                  </h3>
                  <ul>{items.map(row)}</ul>
                </section>
              ))}
              {older.length > 0 && (
                <>
                  <p className="vx-note">
                    <Button
                      size="compact-sm"
                      variant="subtle"
                      color="gray"
                      aria-expanded={showsOlder}
                      onClick={() => setShowsOlder(!showsOlder)}
                    >
                      {showsOlder ? '▾' : '▸'} Older catalog ({older.length} doses, off)
                    </Button>{' '}
                    The single doses used before the WHO schedule. Switch one on only if your hospital still
                    gives it.
                  </p>
                  {showsOlder && (
                    <section className="vx-age vx-schedule" aria-label="Older catalog">
                      <h3>Older catalog</h3>
                      <ul>{older.map(row)}</ul>
                    </section>
                  )}
                </>
              )}
            </>
          )}
        </Loaded>
      </PageCard>
      {edited && (
        <DoseEditor
          dose={edited === 'new' ? undefined : edited}
          stock={stock.data ?? []}
          onRemove={edited !== 'new' && edited.source === 'hospital' ? () => void remove(edited) : undefined}
          onClose={() => edit(undefined)}
          onSaved={() => void schedule.reload()}
        />
      )}
    </>
  );
}

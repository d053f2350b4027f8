/*
 * Shows what somebody is qualified for and lets those who may change it edit the work profile or
 * add a competency. Designation, licence, level and skills come from the staff record passed in,
 * while the work profile and the roster's competencies are two separate loads. Each dialog opens
 * only once its load has data, starts from that data and gets the same load as its reload handle,
 * so a save is followed by a new read of what it changed. The buttons depend on canChange, the
 * facts do not.
 */
import { Autocomplete, Button, Checkbox, Select, SimpleGrid, TextInput } from '@mantine/core';
import { useState } from 'react';
import { formatDay } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { choiceOf } from '#ui/dialogs/choiceOf';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateInput } from '#ui/inputs/DateInput';
import { NumberField } from '#ui/inputs/NumberField';
import { FactList } from '#ui/page/FactList';
import type { Competency, WorkProfile } from '../services/rosterRecords';
import { rosterService } from '../services/rosterService';
import type { StaffMember } from '../services/staffMember';
import { EMPLOYMENT_TYPES, NURSE_COMPETENCIES, NURSING_LEVELS } from '../vocabulary';
import {
  addCompetency,
  emptiedIn,
  type WorkProfileForm,
  workProfileBody,
  workProfileForm,
} from './qualifications';

/**
 * Only undefined becomes a dash. A count of 0 is a real value and is shown as 0, which a plain
 * test for truth would hide.
 */
const perShift = (count: number | undefined) => (count === undefined ? '—' : `${count}`);

/**
 * The limit on nights matters only for somebody who may work nights at all, so eligibility is
 * tested first.
 */
const nightsText = ({ nightEligible, maxConsecutiveNights: most }: WorkProfile) => {
  if (!nightEligible) return 'No';
  // A limit of 3 gives "Yes, at most 3 in a row". A missing limit and a limit of 0 both give a
  // plain "Yes".
  return most ? `Yes, at most ${most} in a row` : 'Yes';
};

/** As the staff record has them: what the roster goes by is kept apart from it. */
const skillsText = (skills: readonly string[]) =>
  skills.map(skill => NURSE_COMPETENCIES.find(({ value }) => value === skill)?.label ?? skill).join(', ');

interface QualificationsPanelProps {
  person: StaffMember;
  canChange: boolean;
}

/** What somebody may be rostered for: their contract, and what they are trained in. */
export function QualificationsPanel({ person, canChange }: QualificationsPanelProps) {
  const { _id: id, name, licenseNumber, licenseExpiryDate } = person;
  // One value for both dialogs, so they can never be open together; undefined means that none is.
  const [open, setOpen] = useState<'profile' | 'competency'>();
  // Kept apart from the competencies below, so that a failure of one read leaves the other on show
  // and disables only its own button.
  const profile = useLoaded({ choice: [id], load: signal => rosterService.getWorkProfile(id, signal) });
  const held = useLoaded({ choice: [id], load: signal => rosterService.getStaffCompetencies(id, signal) });
  const close = () => setOpen(undefined);
  return (
    <section>
      <h3>Work profile and qualifications</h3>
      <FactList
        facts={[
          ['Designation', person.designation],
          [
            'Licence',
            [licenseNumber, licenseExpiryDate && `until ${formatDay(licenseExpiryDate)}`]
              .filter(Boolean)
              .join(', '),
          ],
          ['Nursing level', NURSING_LEVELS.label(person.nursingLevel)],
          ['Trained in', skillsText(person.skills), true],
        ]}
      />
      <Loaded from={profile} failed="The work profile could not be loaded.">
        {known => (
          <FactList
            facts={[
              ['Employment', EMPLOYMENT_TYPES.label(known.employmentType) || '—'],
              ['Grade', known.grade || '—'],
              ['Hours a fortnight', perShift(known.contractHoursPerFortnight)],
              ['Rest between shifts', known.minRestHours === undefined ? '—' : `${known.minRestHours} h`],
              ['Shifts in a row', perShift(known.maxConsecutiveShifts)],
              ['Nights', nightsText(known)],
            ]}
          />
        )}
      </Loaded>
      <Loaded
        from={held}
        failed="Competencies could not be loaded."
        empty={<p className="spn-none">No competency recorded for the roster</p>}
      >
        {rows => (
          <p className="spn-tags">
            {rows.map(each => (
              <Tag key={each.competencyId || each._id} color={each.expired ? 'critical' : 'neutral'}>
                {[
                  each.label,
                  each.expiresAt && `${each.expired ? 'expired' : 'until'} ${formatDay(each.expiresAt)}`,
                ]
                  .filter(Boolean)
                  .join(' · ')}
              </Tag>
            ))}
          </p>
        )}
      </Loaded>
      {canChange && (
        <div className="spn-steps">
          <Button size="xs" variant="default" disabled={!profile.data} onClick={() => setOpen('profile')}>
            Edit work profile
          </Button>
          <Button size="xs" variant="default" disabled={!held.data} onClick={() => setOpen('competency')}>
            Add competency
          </Button>
        </div>
      )}
      {open === 'profile' && profile.data && (
        <WorkProfileDialog id={id} name={name} first={profile.data} reload={profile} onClose={close} />
      )}
      {open === 'competency' && held.data && (
        <CompetencyDialog id={id} name={name} held={held.data} reload={held} onClose={close} />
      )}
    </section>
  );
}

/**
 * What both dialogs share. The reload handle must belong to the load whose data the dialog
 * changes, or the panel would go on showing the old values after a save.
 */
interface DialogProps {
  id: string;
  name: string;
  reload: { reload: () => Promise<void> };
  onClose: () => void;
}

/**
 * Edits the whole work profile as one form. It is rendered only when the profile has been loaded,
 * so its first values are never guessed from an empty record.
 */
function WorkProfileDialog({ id, name, first, reload, onClose }: DialogProps & { first: WorkProfile }) {
  // Three conversions must stay in step: workProfileForm turns a record into form values,
  // workProfileBody turns them back for saving, and meanwhile reads the record anew through
  // workProfileForm, so that its answer has the same shape as the first values and can be compared
  // with them.
  const draft = useDraft<WorkProfileForm, unknown>({
    first: workProfileForm(first),
    // The check gets the values the form opened with as well as the present ones, so whether an
    // empty field is accepted can depend on what stood there before.
    check: form => emptiedIn(form, workProfileForm(first)),
    save: form => rosterService.saveWorkProfile(id, workProfileBody(form)),
    meanwhile: { read: async () => workProfileForm(await rosterService.getWorkProfile(id)) },
    done: 'Work profile saved',
    reload,
    onDone: onClose,
  });
  const { field } = draft;
  return (
    <FormDialog title="Work profile" sub={name} draft={draft} submit="Save" onClose={onClose}>
      <SimpleGrid cols={2} spacing="sm">
        <Select label="Employment" data={EMPLOYMENT_TYPES.options} {...choiceOf(draft, 'employmentType')} />
        <TextInput label="Grade" {...field('grade')} />
        <NumberField
          label="Contract hours a fortnight"
          min={0}
          max={336}
          {...field('contractHoursPerFortnight')}
        />
        <NumberField label="Least rest between shifts" unit="h" min={0} max={72} {...field('minRestHours')} />
        <NumberField
          label="Most shifts in a row"
          decimals={0}
          min={1}
          max={31}
          {...field('maxConsecutiveShifts')}
        />
        <NumberField
          label="Most nights in a row"
          decimals={0}
          min={1}
          max={31}
          {...field('maxConsecutiveNights')}
        />
        <Checkbox label="Can work nights" {...draft.tick('nightEligible')} />
      </SimpleGrid>
    </FormDialog>
  );
}

/**
 * Adds one competency, chosen from the suggestions or typed freely. The competencies already held
 * are handed to addCompetency together with the form.
 */
function CompetencyDialog({
  id,
  name,
  held,
  reload,
  onClose,
}: DialogProps & { held: readonly Competency[] }) {
  // Nothing waits for this read. While it runs, or if it fails, the built-in labels are still
  // suggested and any text can be typed.
  const catalogue = useLoaded({ load: signal => rosterService.getCompetencies(signal) });
  // The set drops labels that both sources have, as Mantine's Autocomplete does not accept the
  // same option twice. The comparison is exact: two labels that differ in a capital letter both
  // stay, with those of the catalogue first.
  const labels = new Set([
    ...(catalogue.data ?? []).map(({ label }) => label),
    ...NURSE_COMPETENCIES.map(({ label }) => label),
  ]);
  const draft = useDraft({
    first: { label: '', expiresAt: '', requiresRenewal: false },
    // Only the label is required, and one made of spaces counts as empty. The date may stay blank,
    // even when renewal is ticked.
    check: ({ label }) => (label.trim() ? {} : { label: 'Enter what they are trained in.' }),
    save: form => addCompetency(id, form, held),
    done: 'Competency added',
    reload,
    onDone: onClose,
  });
  return (
    <FormDialog title="Add competency" sub={name} draft={draft} submit="Add" onClose={onClose}>
      <Autocomplete label="Competency" withAsterisk mb="sm" data={[...labels]} {...draft.field('label')} />
      <DateInput label="Certified until" max="" mb="sm" {...draft.field('expiresAt')} />
      <Checkbox label="Has to be renewed" {...draft.tick('requiresRenewal')} />
    </FormDialog>
  );
}

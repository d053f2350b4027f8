/*
 * Draws the inputs of a staff record from a draft that the caller owns, for somebody new as well
 * as for an existing person. Values come from `draft.values`; edits go back through `field`,
 * `choiceOf` or `change`, and nothing is saved here. The role in the draft decides which cards and
 * inputs appear, so choosing another role redraws the form at once. Lists go through `withStored`,
 * so a value that they lack can still be shown. `Licence` and `Hours` work on the same draft,
 * already wrapped for reading only.
 */
import { Button, MultiSelect, Select, SimpleGrid, Text, TextInput } from '@mantine/core';
import { useState } from 'react';
import { USERNAME_RULE_TEXT } from '#areas/auth/services/usernameRules';
import { NurseChartActionsPicker } from '#areas/nursing/shared/NurseChartActionsPicker';
import { NurseScopePicker } from '#areas/nursing/shared/NurseScopePicker';
import { isSameName } from '#core/kit/searchText';
import { capital } from '#core/kit/words';
import { getFacilityId } from '#core/session/sessionStore';
import { choiceOf } from '#ui/dialogs/choiceOf';
import type { useDraft } from '#ui/dialogs/useDraft';
import { AddressMapField } from '#ui/inputs/AddressMapField';
import { DateInput } from '#ui/inputs/DateInput';
import { MoneyInput } from '#ui/inputs/MoneyInput';
import { PhotoField } from '#ui/inputs/PhotoField';
import { PageCard } from '#ui/page/PageCard';
import { StaffAvailabilityEditor } from '../hours/StaffAvailabilityEditor';
import { WEEK } from '../services/weeklyHours';
import {
  ALL_STAFF_ROLES,
  hasLicence,
  isNurseRole,
  NURSE_COMPETENCIES,
  NURSING_LEVELS,
  STAFF_SPECIALIZATIONS,
  specializationLabel,
} from '../vocabulary';
import type { StaffForm } from './staffForm';
import type { StaffPlaces } from './useStaffPlaces';

/**
 * What saving answers is left `unknown`, so drafts with different answers fit: these fields do not
 * look at it.
 */
type StaffDraft = ReturnType<typeof useDraft<StaffForm, unknown>>;

/**
 * Whether `person` is there tells a change from a new entry. `rights` matters only while the draft
 * has no scope or no actions; once they are there, the pickers show them whatever it says.
 */
interface StaffFieldsProps {
  draft: StaffDraft;
  places: StaffPlaces;
  /** Of somebody who exists: their account, role and picture of now. */
  person?: { userId: string; role: string; profilePicture: string };
  /** Why a nurse's scope and actions are not shown. */
  rights?: 'loading' | 'failed';
  /**
   * Goes to the chart actions picker alone, so it has no effect for roles other than nurses.
   */
  hasDefaultActions?: boolean;
  /** All of it can be read and copied, and nothing changed. */
  readOnly?: boolean;
}

/**
 * One entry of a select: `value` goes into the draft, `label` is what is read. For a stored value
 * that is not in the list, the two are the same unless a label is passed along.
 */
interface Choice {
  value: string;
  label: string;
}

/** A stored value stays a choice, also where the list does not know it. */
const withStored = (choices: readonly Choice[], stored: string, label = stored): Choice[] => [
  ...choices,
  ...(stored && !choices.some(({ value }) => value === stored) ? [{ value: stored, label }] : []),
];

const GENDERS = [
  { value: 'female', label: 'Female' },
  { value: 'male', label: 'Male' },
  { value: 'other', label: 'Other' },
];

/** All that is entered about a member of staff, in cards that their role decides on. */
export function StaffFields(props: StaffFieldsProps) {
  const { places, person, rights, hasDefaultActions, readOnly = false } = props;
  // Adds `readOnly` to the props of each field, so the inputs below need not be told one by one.
  // Parts that do not spread `field` have to be given it themselves: the address map, the photo,
  // the hours and both nurse pickers. Use this draft below, not `props.draft`, or an input stays
  // editable for somebody who may only read.
  const draft: StaffDraft = {
    ...props.draft,
    field: name => ({ ...props.draft.field(name), readOnly }),
  };
  const { values, field, change } = draft;
  // The role as chosen in the form, not as stored. `person.role` remains the stored one, and the
  // two differ between a new choice and its saving.
  const { role } = values;
  // A username, a laboratory's name and the departments to run are asked for only here, when the
  // person is first entered.
  const isNew = !person;
  // Empty while the list loads and when it fails. The select then still offers the person's own
  // department, through `withStored`.
  const departments = places.departments.data ?? [];
  // The form keeps a department by its name, while the scope picker wants an id. It is undefined
  // until the list is there, and also for a name that the list does not have; `departmentCount`
  // below goes by the name alone and is 1 even then.
  const departmentId = departments.find(({ name }) => isSameName(name, values.department))?.id;
  // Whoever is an administrator stays one here, and nobody becomes one: servers take neither with a change.
  const roles = isNew ? ALL_STAFF_ROLES : ALL_STAFF_ROLES.filter(each => each !== 'Admin');
  // Goes by the stored role, so a choice in the form cannot lock the select. For an administrator
  // `roles` lacks 'Admin', and `withStored` adds it again from `person.role`: the disabled select
  // then has an option to show. For a stored 'Doctor' the list already has the role or gains it in
  // the same way, so one can return to it after trying another.
  const isFixed = person?.role === 'Admin';
  // The second column is there for nurse roles only. Its scope box carries `data-part` and a
  // `tabIndex` of -1 because the buttons for missing entries in `EditorFrame` look it up by that
  // name and focus it, and a plain div takes no focus. Without a scope in the draft a text stands
  // in for the picker, so nobody edits an empty scope in place of one that could not be read.
  // Missing actions count as failed unless `rights` says that they are loading.
  return (
    <>
      <div className="sed-column">
        <PageCard title="Person">
          <PhotoField
            name={`${values.firstName} ${values.lastName}`}
            stored={person?.profilePicture}
            photo={values.photo}
            onPhoto={readOnly ? undefined : photo => change({ photo })}
          />
          <SimpleGrid cols={2} spacing="sm">
            <TextInput label="First name" withAsterisk data-autofocus {...field('firstName')} />
            <TextInput label="Last name" withAsterisk {...field('lastName')} />
            <TextInput label="Email" type="email" withAsterisk {...field('email')} />
            <TextInput label="Phone" type="tel" withAsterisk placeholder="+675 …" {...field('phone')} />
            {isNew && (
              <TextInput
                label="Username"
                placeholder="Optional"
                description={USERNAME_RULE_TEXT}
                inputWrapperOrder={['label', 'input', 'description', 'error']}
                {...field('username')}
              />
            )}
            <DateInput label="Date of birth" {...field('dateOfBirth')} />
            <Select
              label="Gender"
              clearable
              data={withStored(GENDERS, values.gender)}
              {...choiceOf(draft, 'gender')}
            />
            <TextInput label="Emergency contact number" type="tel" {...field('emergencyContactNumber')} />
            {readOnly ? (
              <TextInput label="Address" {...field('address')} />
            ) : (
              <AddressMapField value={values.address} onChange={({ address }) => change({ address })} />
            )}
          </SimpleGrid>
        </PageCard>
        <PageCard title="Work">
          <SimpleGrid cols={2} spacing="sm">
            <Select
              label="Role"
              withAsterisk
              searchable
              placeholder="Select Role"
              nothingFoundMessage="No roles found"
              disabled={isFixed}
              description={isFixed ? 'An administrator’s role is not changed here.' : undefined}
              data={withStored(
                roles.map(value => ({ value, label: value })),
                person?.role ?? role,
              )}
              {...choiceOf(draft, 'role')}
            />
            <Select
              label="Department"
              clearable
              searchable
              placeholder={places.departments.error ? 'Could not be loaded' : 'None'}
              data={withStored(
                departments.map(({ name }) => ({ value: name, label: name })),
                values.department,
              )}
              {...choiceOf(draft, 'department')}
            />
            {['Support Staff', 'Department Admin'].includes(role) && (
              <TextInput label="Designation" placeholder="e.g. Porter" {...field('designation')} />
            )}
            {role === 'Lab Admin' && isNew && (
              <TextInput label="Laboratory name" {...field('laboratoryName')} />
            )}
            <TextInput label="Room" {...field('room')} />
            {role === 'Doctor' && <MoneyInput label="Consultation fee" {...field('consultationFee')} />}
          </SimpleGrid>
          <Hours draft={draft} readOnly={readOnly} />
        </PageCard>
        {role === 'Department Admin' && isNew && (
          <PageCard title="Departments to run">
            <MultiSelect
              label="Besides their own department"
              searchable
              data={departments.map(({ id, name }) => ({ value: id, label: name }))}
              {...field('adminDepartmentIds')}
            />
          </PageCard>
        )}
        {hasLicence(role) && <Licence draft={draft} />}
      </div>
      {isNurseRole(role) && (
        <div className="sed-column">
          <PageCard>
            <div data-part="scope" tabIndex={-1}>
              {values.scope ? (
                <NurseScopePicker
                  value={values.scope}
                  onChange={scope => change({ scope })}
                  userId={person?.userId ?? null}
                  facilityId={getFacilityId() ?? undefined}
                  wards={places.wards.data}
                  areWardsMissing={Boolean(places.wards.error)}
                  departmentId={departmentId}
                  departmentCount={values.department ? 1 : 0}
                  disabled={draft.busy || readOnly}
                  showErrors={Boolean(field('scope').error)}
                />
              ) : (
                <Text size="sm" role={rights === 'failed' ? 'alert' : 'status'}>
                  {rights === 'failed'
                    ? 'What she sees now could not be read. It stays as it is.'
                    : 'Checking what she sees today…'}
                </Text>
              )}
            </div>
          </PageCard>
          <PageCard>
            <NurseChartActionsPicker
              value={values.actions ?? []}
              onChange={actions => change({ actions })}
              state={values.actions ? 'ready' : (rights ?? 'failed')}
              isDefault={hasDefaultActions}
              disabled={draft.busy || readOnly}
              showErrors={Boolean(field('actions').error)}
            />
          </PageCard>
        </div>
      )}
    </>
  );
}

/**
 * Shown for roles with a licence. Level and competencies are for nurses, the specialization for
 * doctors; the number and expiry date are for whoever gets this card. It needs the wrapped draft,
 * since it has no `readOnly` of its own.
 */
function Licence({ draft }: { draft: StaffDraft }) {
  const { values, field } = draft;
  const { role } = values;
  // Sets the asterisks and nothing more: whether an empty number is refused is up to the check of
  // the draft. The two have to agree, or the form asks for something it does not mark.
  const isNeeded = role !== 'Radiologist' && role !== 'Billing Officer';
  // Competencies that the list does not know are added to the options under their own name. With
  // skills of one known and one unknown value, the options are the whole list plus the unknown
  // one, so both keep a label and can be taken out again.
  return (
    <PageCard title="Licence">
      <SimpleGrid cols={3} spacing="sm">
        {isNurseRole(role) && (
          <Select
            label="Nursing level"
            withAsterisk
            placeholder="Choose"
            data={withStored(NURSING_LEVELS.options, values.nursingLevel)}
            {...choiceOf(draft, 'nursingLevel')}
          />
        )}
        {role === 'Doctor' && (
          <Select
            label="Specialization"
            withAsterisk
            searchable
            placeholder="Choose"
            data={withStored(
              STAFF_SPECIALIZATIONS,
              values.specialization,
              specializationLabel(values.specialization),
            )}
            {...choiceOf(draft, 'specialization')}
          />
        )}
        <TextInput label="Licence number" withAsterisk={isNeeded} {...field('licenseNumber')} />
        <DateInput
          label="Licence expiry date"
          max=""
          withAsterisk={isNeeded}
          {...field('licenseExpiryDate')}
        />
      </SimpleGrid>
      {isNurseRole(role) && (
        <MultiSelect
          mt="sm"
          label="Competencies"
          searchable
          placeholder={values.skills.length === 0 ? 'What she is trained in' : undefined}
          data={[
            ...NURSE_COMPETENCIES.map(({ value, label }) => ({ value, label })),
            ...values.skills
              .filter(skill => !NURSE_COMPETENCIES.some(({ value }) => value === skill))
              .map(value => ({ value, label: value })),
          ]}
          {...field('skills')}
        />
      )}
    </PageCard>
  );
}

/**
 * Sums up the hours and opens their editor. It takes `readOnly` apart from the draft because it
 * uses no `field`, only `values` and `change`.
 */
function Hours({ draft: { values, change }, readOnly }: { draft: StaffDraft; readOnly: boolean }) {
  // The editor is mounted only while this is true, so each opening starts from the hours now in
  // the draft. Saving in it changes the draft, not the record.
  const [isOpen, setOpen] = useState(false);
  // Both times are needed for a span: '08:00' and '16:00' read '08:00 – 16:00'. With one of them
  // missing the free text in `timing` is shown, and a dash where that is empty too.
  const { workingDays, startTime, endTime, timing } = values;
  // Stored days may be written short or in full and in either case: for 'monday' the test is for
  // 'mon', which 'Mon', 'Monday' and 'MONDAY' all pass. Only the stored side is put in lower case,
  // so the days of `WEEK` have to be in lower case already.
  const works = (day: string) => workingDays.some(each => each.toLowerCase().startsWith(day.slice(0, 3)));
  return (
    <div className="sed-hours">
      <span>
        Working hours
        <b>{startTime && endTime ? `${startTime} – ${endTime}` : timing || '—'}</b>
      </span>
      <ol>
        {WEEK.map(day => (
          <li key={day} data-on={works(day) || undefined} title={capital(day)}>
            {capital(day).slice(0, 3)}
          </li>
        ))}
      </ol>
      {!readOnly && (
        <Button variant="default" size="xs" aria-label="Change working hours" onClick={() => setOpen(true)}>
          Change
        </Button>
      )}
      {isOpen && (
        <StaffAvailabilityEditor
          name={`${values.firstName} ${values.lastName}`.trim()}
          hours={values}
          onClose={() => setOpen(false)}
          onSave={hours => change({ ...hours, workingDays: [...hours.workingDays] })}
        />
      )}
    </div>
  );
}

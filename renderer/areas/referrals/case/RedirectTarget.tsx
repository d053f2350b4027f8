/*
 * Lets the user pick where a referral goes next: a department of the own facility, or another
 * facility with a department if wanted. The choice between the two is local state, while the picks
 * go into the caller's form. The chosen facility decides which departments are loaded, and its
 * status decides whether a message or a reason for skipping a level appears.
 */
import { Select, TextInput } from '@mantine/core';
import { useState } from 'react';
import { asText, firstOf, idOf } from '#core/kit/answers';
import { getFacilityId } from '#core/session/sessionStore';
import { SegmentChoice } from '#ui/clinical/SegmentChoice';
import { useLoaded } from '#ui/data/useLoaded';
import { destinationStatus } from '../composer/destinationRules';
import type { ReceivingDepartment } from '../services/destinations';
import { referralsService } from '../services/referralsService';
import type { ReferralActionForm } from '../shared/referralActions';
import { BYPASS_REASONS } from '../vocabulary';

interface RedirectTargetProps {
  form: ReferralActionForm;
  change: (changes: Partial<ReferralActionForm>) => void;
  priority?: string;
  /** The department that has it now. */
  from?: string;
  disabled: boolean;
}

/**
 * An entry without an id or a name is dropped, since it could not be chosen or read. A missing
 * list gives no options.
 */
export const departmentOptions = (departments: readonly ReceivingDepartment[] = []) =>
  departments.flatMap(each => {
    const [value, label] = [idOf(each), asText(firstOf(each.name, each.departmentName))];
    return value && label ? [{ value, label }] : [];
  });

/** Another department here, or another facility. */
export function RedirectTarget({ form, change, priority, from, disabled }: RedirectTargetProps) {
  const here = getFacilityId() ?? '';
  const [kind, setKind] = useState('department');
  const isHere = kind === 'department';
  // In the own facility the departments are loaded before anything is picked, so this does not
  // wait for the form. An empty id means that there is nothing to load and no department field.
  const facilityId = isHere ? here : (form.toFacilityId ?? '');
  // The list of facilities is fetched only once "Another facility" is chosen, and again when the
  // priority changes.
  const places = useLoaded({
    choice: [priority],
    when: !isHere,
    load: signal => referralsService.getDestinations({ priority }, signal),
  });
  const departments = useLoaded({
    choice: [facilityId],
    when: facilityId !== '',
    load: signal => referralsService.getFacilityDepartments(facilityId, signal),
  });
  const { destinations = [], enforcing = false } = places.data ?? {};
  // Gives undefined for an id that is not in the list, which is also the case while the list is
  // loading.
  const status = (id: string | undefined) => {
    const entry = destinations.find(each => each.id === id);
    return entry && destinationStatus(entry, enforcing);
  };
  // The own facility is no step past a level, so its rules are not looked up, although its id
  // stands in the form once a department is picked.
  const chosen = isHere ? undefined : status(form.toFacilityId);
  return (
    <>
      <SegmentChoice
        label="Redirect to"
        value={kind}
        onChange={next => {
          // Both picks and the bypass reason belong to the old kind of target. They are cleared
          // together, so that no hidden value is sent with the new one.
          setKind(next ?? 'department');
          change({ toFacilityId: '', toDepartmentId: '', bypassReasonCode: '', bypassNote: '' });
        }}
        options={[
          { value: 'department', label: 'A department here' },
          { value: 'facility', label: 'Another facility' },
        ]}
      />
      {!isHere && (
        <Select
          label="Facility"
          searchable
          disabled={disabled}
          placeholder="Choose…"
          error={places.error !== null && !places.data && 'The facilities could not be loaded.'}
          data={destinations.map(({ id, name }) => ({
            value: id,
            label: name,
            disabled: status(id)?.selectable === false,
          }))}
          value={form.toFacilityId || null}
          onChange={id => change({ toFacilityId: id ?? '', toDepartmentId: '' })}
        />
      )}
      {chosen?.message && (
        <p className="rf-note" data-kind={chosen.kind}>
          {chosen.message}
        </p>
      )}
      {chosen?.kind === 'reason' && (
        <>
          <Select
            label="Reason for skipping a level"
            disabled={disabled}
            data={BYPASS_REASONS.options}
            value={form.bypassReasonCode || null}
            onChange={code => change({ bypassReasonCode: code ?? '' })}
          />
          <TextInput
            label="Note on the reason"
            disabled={disabled}
            value={form.bypassNote ?? ''}
            onChange={event => change({ bypassNote: event.currentTarget.value })}
          />
        </>
      )}
      {facilityId && (
        <Select
          label="Department"
          disabled={disabled}
          placeholder="Choose…"
          clearable
          error={departments.error !== null && !departments.data && 'The departments could not be loaded.'}
          data={departmentOptions(departments.data).filter(({ value }) => !isHere || value !== from)}
          value={form.toDepartmentId || null}
          onChange={id =>
            change({ toDepartmentId: id ?? '', ...(isHere && { toFacilityId: id ? facilityId : '' }) })
          }
        />
      )}
    </>
  );
}

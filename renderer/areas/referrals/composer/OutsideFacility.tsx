/*
 * Takes down a destination outside the network, either as an entry of the directory or as details
 * typed by hand. Which of the two forms is shown follows from the draft and not from local state;
 * only the search text is kept here. The department and doctor are free text and stay when the
 * user moves between the forms. The typed form sends a complete facility object back with each
 * edit.
 */
import { Button, Checkbox, Group, TextInput } from '@mantine/core';
import { useDebouncedValue } from '@mantine/hooks';
import { useState } from 'react';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { SearchBox } from '#ui/page/Toolbar';
import { referralsService } from '../services/referralsService';
import type { StepProps } from './DestinationStep';
import { outsideFacilitySubline } from './destinationRules';
import { isOverseasReferral, type TypedFacility } from './referralDraft';

/** A facility where nobody uses this system: out of the directory, or typed in. */
export function OutsideFacility({
  draft,
  change,
  busy,
  search: first = '',
}: StepProps & { search?: string }) {
  // The given search is only the starting value; from then on the box belongs to the user.
  const [search, setSearch] = useState(first);
  const [q] = useDebouncedValue(search.trim(), 300);
  // Requests wait until typing has paused for 300 ms, and until q has caught up the rows are
  // marked as behind the box.
  const places = useLoaded({
    view: [q],
    behind: search.trim() !== q,
    // An empty search is sent as undefined, which asks for the directory without a filter.
    load: signal => referralsService.getExternalFacilities(q || undefined, signal),
  });
  const { outsideEntry, outsideTyped } = draft;
  // The presence of the object decides, not its content: { name: '' } already opens the typed
  // form, so emptying the name does not throw the user back to the list.
  const isTyping = outsideTyped !== undefined;
  // Switching to the typed form drops the chosen entry, so the draft does not hold both, and takes
  // the search along: " City Clinic " becomes the name "City Clinic". Going back clears the typed
  // details, while the search text survives because it is held above both forms. Picking an entry
  // need not clear outsideTyped, which is undefined whenever the list is shown.
  return (
    <>
      {isTyping ? (
        <Typed
          facility={outsideTyped}
          busy={busy}
          onChange={facility => change({ outsideTyped: facility })}
          onBack={() => change({ outsideTyped: undefined })}
        />
      ) : (
        <div>
          <Group gap="sm">
            <SearchBox value={search} onChange={setSearch} placeholder="Facility or specialty" width={320} />
            <Button
              variant="subtle"
              size="xs"
              disabled={busy}
              onClick={() => change({ outsideEntry: undefined, outsideTyped: { name: search.trim() } })}
            >
              Enter another facility
            </Button>
          </Group>
          <Loaded
            from={places}
            failed="The facilities outside Velto could not be loaded. You can enter one."
            empty="No such facility in the directory. You can enter it."
          >
            {rows => (
              <ul className="rf-places rf-gap" aria-label="Facilities outside Velto">
                {rows.map(entry => {
                  // Compared by id, since a new search brings new objects for the same facility.
                  // With nothing chosen the right side is undefined and no row matches.
                  const isChosen = entry.id === outsideEntry?.id;
                  return (
                    <li key={entry.id} className="rf-place" data-chosen={isChosen || undefined}>
                      <button
                        type="button"
                        aria-pressed={isChosen}
                        disabled={busy}
                        onClick={() => change({ outsideEntry: entry })}
                      >
                        <b>{entry.name}</b>
                        <span className="rf-second">{outsideFacilitySubline(entry)}</span>
                      </button>
                    </li>
                  );
                })}
              </ul>
            )}
          </Loaded>
        </div>
      )}
      <div className="rf-pair">
        <TextInput
          label="Department or service"
          disabled={busy}
          value={draft.outsideDepartment ?? ''}
          onChange={event => change({ outsideDepartment: event.currentTarget.value })}
        />
        <TextInput
          label="Doctor"
          disabled={busy}
          value={draft.outsideClinician ?? ''}
          onChange={event => change({ outsideClinician: event.currentTarget.value })}
        />
      </div>
      {isOverseasReferral(draft) && (
        <p className="rf-note" data-kind="reason">
          Treatment abroad: the medical committee decides first. Funding and travel follow on the referral.
        </p>
      )}
    </>
  );
}

interface TypedProps {
  facility: TypedFacility;
  busy: boolean;
  /**
   * Gets the whole facility, not just the changed field.
   */
  onChange: (facility: TypedFacility) => void;
  onBack: () => void;
}

/**
 * The const assertion keeps the names as literal types, so they can index the facility and a
 * misspelt one fails to compile.
 */
const TEXTS = [
  ['name', 'Name of the facility'],
  ['phone', 'Phone'],
  ['email', 'Email'],
  ['address', 'Address'],
] as const;

/**
 * Each edit copies the facility before setting its own field. The draft is merged only at its top
 * level, so sending { phone } alone would wipe the name that was typed before.
 */
function Typed({ facility, busy, onChange, onBack }: TypedProps) {
  // Missing texts are shown as empty strings and missing flags as false, which keeps the inputs
  // controlled from the start.
  return (
    <div className="rf-fields">
      <div className="rf-pair">
        {TEXTS.map(([name, label]) => (
          <TextInput
            key={name}
            label={label}
            withAsterisk={name === 'name'}
            disabled={busy}
            value={facility[name] ?? ''}
            onChange={event => onChange({ ...facility, [name]: event.currentTarget.value })}
          />
        ))}
      </div>
      <Checkbox
        label="It is in another country"
        disabled={busy}
        checked={facility.isOverseas ?? false}
        onChange={event => onChange({ ...facility, isOverseas: event.currentTarget.checked })}
      />
      <Checkbox
        label="Keep it in our facility’s own list"
        disabled={busy}
        checked={facility.saveToDirectory ?? false}
        onChange={event => onChange({ ...facility, saveToDirectory: event.currentTarget.checked })}
      />
      <div>
        <Button variant="subtle" size="xs" disabled={busy} onClick={onBack}>
          Choose from the directory
        </Button>
      </div>
    </div>
  );
}

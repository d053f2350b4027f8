/*
 * Shows one facility under four tabs and mounts just the part that is chosen. The level part lets
 * a provisional level be confirmed, another level be chosen and the country be corrected, while
 * the history part is read from the service on its own. Messages go up through setError and
 * setNotice, and after a successful save onChanged has the owner fetch the facility again. Nothing
 * here alters the facility object itself, so new values arrive through props.
 */
import { Button, Select } from '@mantine/core';
import { IconCheck } from '@tabler/icons-react';
import { useState } from 'react';
import type { LevelledFacility } from '#core/access/policyRecords';
import { levelAuthorityService } from '#core/access/policyServices';
import { formatDateTime } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { useBannerAction, useBannerLoad } from '#ui/data/banners';
import { Loaded } from '#ui/data/Loaded';
import { mayLeave } from '#ui/dialogs/unsaved';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { Timeline } from '#ui/page/Timeline';
import { ViewTabs } from '#ui/page/ViewTabs';
import { FacilityDepartmentsPanel } from '../departments/FacilityDepartmentsPanel';
import { countryLabel, LEVEL_CHANGE_SOURCES } from '../vocabulary';
import { FacilityDesignationsPanel } from './FacilityDesignationsPanel';
import type { ConsoleViewProps } from './LevelAuthorityConsole';
import { LevelEditor } from './LevelEditor';
import { governedCountries } from './levelRules';

/**
 * The console's shared props are included whole, so FacilityLevel can spread everything it got on
 * to LevelEditor and FacilityCountry.
 */
export interface FacilityDetailsProps extends ConsoleViewProps {
  facility: LevelledFacility;
  /** Its departments need the page's room. */
  onWide: (isWide: boolean) => void;
  /**
   * Confirming a level and correcting a country hand this over as their reload. LevelEditor calls
   * it without waiting, and also after a failed change.
   */
  onChanged: () => Promise<void>;
}

/**
 * The literal values become the type of the part state through "as const". A new part needs an
 * entry here and a matching branch in the markup below.
 */
const PARTS = [
  { value: 'level', label: 'Level' },
  { value: 'designations', label: 'Designations' },
  { value: 'departments', label: 'Departments' },
  { value: 'history', label: 'History' },
] as const;

/** What the authority decides about one facility. */
export function FacilityDetails(props: FacilityDetailsProps) {
  const { facility, onWide, onChanged, designationTypes, user, setError, setNotice } = props;
  // onWide is not called for this first part, just on a switch.
  const [part, setPart] = useState<(typeof PARTS)[number]['value']>('level');
  return (
    <>
      <ViewTabs
        label="About this facility"
        value={part}
        onChange={async chosen => {
          // Asked before anything changes, because the switch unmounts the open panel and whatever
          // was typed in it. On a refusal both the part and the width stay as they were.
          if (!(await mayLeave())) return;
          setPart(chosen);
          // The other three parts send false, which gives the room back when somebody leaves the
          // departments.
          onWide(chosen === 'departments');
        }}
        options={PARTS}
      />
      {part === 'level' && <FacilityLevel {...props} />}
      {part === 'designations' && (
        <FacilityDesignationsPanel
          facility={facility}
          types={designationTypes}
          onChanged={onChanged}
          setError={setError}
          setNotice={setNotice}
        />
      )}
      {part === 'departments' && (
        <FacilityDepartmentsPanel facility={facility} user={user} setError={setError} setNotice={setNotice} />
      )}
      {part === 'history' && <LevelHistory facilityId={facility._id} setError={setError} />}
    </>
  );
}

function FacilityLevel(props: FacilityDetailsProps) {
  const { facility, setError, setNotice, onChanged } = props;
  const { _id, name, levelCode, levelLabel, provisional, plannedFrom, plannedLevel } = facility;
  const prompt = usePrompt();
  const confirm = useBannerAction(
    { setError, setNotice },
    async (note: string) => {
      // An optional note left blank arrives as an empty string and is sent as undefined.
      await levelAuthorityService.confirmLevel(_id, note || undefined, facility);
      return `${name}: level confirmed.`;
    },
    { reload: { reload: onChanged } },
  );
  const ask = async () => {
    const note = await prompt.ask({
      title: `Confirm ${levelLabel} for ${name}?`,
      message: 'The level is final then. Its modules stay as they are.',
      label: 'Note (optional)',
      required: false,
      confirmLabel: 'Confirm level',
    });
    // Undefined means the prompt was given up, whereas an empty string is an agreed confirmation
    // without a note. Testing for truthiness here would make it impossible to confirm without
    // writing something.
    if (note !== undefined) await confirm.run(note);
  };
  return (
    <>
      <div className="la-now">
        <div>
          <b>{levelCode ? `${levelCode} · ${levelLabel}` : 'No level'}</b>
          {provisional && <Tag color="yellow">Provisional</Tag>}
        </div>
        {provisional && (
          <Button
            size="xs"
            variant="default"
            leftSection={<IconCheck size={14} />}
            loading={confirm.busy}
            onClick={() => void ask()}
          >
            Confirm level
          </Button>
        )}
      </div>
      {plannedFrom && (
        <p className="la-note">
          Changes to <b>{plannedLevel || 'no level'}</b> on {formatDateTime(plannedFrom)}. Any other change of
          the level ends this plan.
        </p>
      )}
      <LevelEditor {...props} />
      <FacilityCountry {...props} />
    </>
  );
}

/**
 * The list offers the countries that governedCountries leaves for this scope. The button appears
 * once the choice differs from the stored country and is not empty.
 */
function FacilityCountry({
  facility,
  countries,
  scope,
  setError,
  setNotice,
  onChanged,
}: FacilityDetailsProps) {
  // Holds a choice that is not saved yet. Undefined means none, and the field then follows the
  // facility.
  const [picked, setPicked] = useState<string>();
  // With KE stored and UG picked this is UG and the button shows. Clearing the field sets picked
  // to undefined, so it falls back to KE and the button goes. A successful save clears picked too,
  // and the reloaded facility supplies the value.
  const chosen = picked ?? facility.countryCode;
  const save = useBannerAction(
    { setError, setNotice },
    async () => {
      await levelAuthorityService.setFacilityCountry(facility._id, chosen);
      return `${facility.name} is now in ${countryLabel(countries, chosen)}.`;
    },
    { reload: { reload: onChanged }, onDone: () => setPicked(undefined) },
  );
  return (
    <div className="la-row">
      <Select
        label="Country"
        className="la-wide"
        searchable
        data={governedCountries(countries, scope).map(({ code }) => ({
          value: code,
          label: countryLabel(countries, code),
        }))}
        value={chosen || null}
        onChange={code => setPicked(code ?? undefined)}
      />
      {chosen !== facility.countryCode && chosen !== '' && (
        <Button variant="default" loading={save.busy} onClick={() => void save.run()}>
          Correct the country
        </Button>
      )}
    </div>
  );
}

/**
 * Turns each stored change into one event of the timeline. A missing label on either side reads
 * "No level", so a first assignment to Level 2 is titled "No level → Level 2".
 */
function LevelHistory({ facilityId, setError }: { facilityId: string; setError: (text: string) => void }) {
  const history = useBannerLoad(setError, {
    choice: [facilityId],
    load: () => levelAuthorityService.history(facilityId),
  });
  return (
    <Loaded from={history} failed="The history could not be loaded." empty="Its level has never changed.">
      {entries => (
        <Timeline
          events={entries.map(({ _id, at, fromLabel, toLabel, reason, source, by }) => ({
            id: _id || undefined,
            at,
            title: `${fromLabel || 'No level'} → ${toLabel || 'No level'}`,
            who: by,
            detail: LEVEL_CHANGE_SOURCES.label(source),
            note: reason,
          }))}
        />
      )}
    </Loaded>
  );
}

/*
 * Moves one facility to another level or takes its level away. The chosen scheme and level form a
 * target, ChangePreview checks that target with the service, and the difference is shown along
 * with the date field. The same target is then applied with a reason and, if a day was taken, a
 * start date. Afterwards the choice is reset and the owner reloads the facility.
 */
import { Select } from '@mantine/core';
import { useState } from 'react';
import { levelAuthorityService, toStartOfDayIso } from '#core/access/policyServices';
import { formatDay } from '#core/kit/dates';
import { ChangePreview } from '#ui/dialogs/ChangePreview';
import { LevelChangeDiff } from '../shared/LevelChangeDiff';
import { EffectiveDatePicker } from './EffectiveDatePicker';
import type { FacilityDetailsProps } from './FacilityDetails';
import { SchemeOptionGroups } from './levelRules';

/**
 * Stands for "No level" in the scheme list, where an option needs a string. It must not equal the
 * code of a real scheme, which would otherwise be taken for a removal.
 */
const NONE = 'none';

/** Another level for one facility: what it gains and loses, from when, why, and only then the button. */
export function LevelEditor({
  facility,
  schemes,
  scope,
  setError,
  setNotice,
  onChanged,
}: FacilityDetailsProps) {
  // Starts on the facility's own scheme and is read from it on mounting alone. An empty scheme
  // becomes null, which keeps the level list disabled.
  const [scheme, setScheme] = useState<string | null>(facility.levelScheme || null);
  // Select works with strings while levelValue may be a number, so level 3 is held as "3" and
  // compared through String().
  const [level, setLevel] = useState<string | null>(null);
  const [day, setDay] = useState('');
  // Empty when no scheme is chosen, when "No level" is chosen, and while the schemes have not
  // loaded.
  const levels = schemes.find(({ schemeCode }) => schemeCode === scheme)?.levels ?? [];
  const chosen = levels.find(({ levelValue }) => String(levelValue) === level);
  const isNone = scheme === NONE;
  // A removal sends null for both fields. A scheme without a chosen level also gives a null
  // serviceLevel, but ready is false then, which tells this unfinished target from a real one.
  const target = isNone
    ? { levelScheme: null, serviceLevel: null }
    : { levelScheme: scheme, serviceLevel: chosen?.levelValue ?? null };
  // Scheme and value must both match. A facility on level 2 of one scheme is not offered that
  // level again, but level 2 of another scheme stays in the list.
  const isSame = ({ levelValue }: (typeof levels)[number]) =>
    scheme === facility.levelScheme && levelValue === facility.serviceLevel;
  // Whoever meant a later day sees in the button that none was taken.
  const from = day ? ` on ${formatDay(day)}` : '';
  // A level has a meaning within its scheme alone. If "3" were kept across a switch, level 3 of
  // the new scheme would be selected without anybody having chosen it.
  const begin = (wanted: string | null) => {
    setScheme(wanted);
    setLevel(null);
  };
  return (
    <>
      <Select
        label="Scheme"
        placeholder="Select scheme"
        data={[
          ...(facility.levelCode ? [{ value: NONE, label: 'No level' }] : []),
          ...SchemeOptionGroups(schemes, scope, facility),
        ]}
        value={scheme}
        onChange={begin}
      />
      {!isNone && (
        <Select
          label="New level"
          placeholder="Select new level"
          disabled={!scheme}
          data={levels
            .filter(each => !isSame(each))
            .map(({ levelValue, levelCode, label }) => ({
              value: String(levelValue),
              label: `${levelCode} — ${label}`,
            }))}
          value={level}
          onChange={setLevel}
        />
      )}
      <ChangePreview
        of={target}
        auto
        ready={isNone || chosen !== undefined}
        check={wanted => levelAuthorityService.previewLevel(facility._id, wanted)}
        apply={async (wanted, { reason }) => {
          const { toLabel, scheduledFrom } = await levelAuthorityService.changeLevel(
            facility._id,
            wanted,
            reason,
            day ? toStartOfDayIso(day) : undefined,
            facility,
          );
          // The wording follows the answer and not the day field: the service says whether the
          // change was scheduled and for when.
          return scheduledFrom
            ? `${facility.name}: level changes to ${toLabel || 'not set'} on ${formatDay(scheduledFrom)}.`
            : `${facility.name}: level is now ${toLabel || 'not set'}.`;
        }}
        ask={{
          reason: {
            kind: 'text',
            label: 'Reason',
            min: 3,
            missing: 'A reason is required for a level change.',
            placeholder: 'e.g. Ministry gazette 2026/14',
          },
        }}
        submit={(isNone ? 'Remove the level' : `Change level to ${chosen?.levelCode}`) + from}
        banners={{ setError, setNotice }}
        onFailed={() => void onChanged()}
        onDone={() => {
          // Whoever took a wrong level chooses again in the same scheme.
          begin(isNone ? null : scheme);
          // Otherwise the next change would silently take over the date of the one just made.
          setDay('');
          void onChanged();
        }}
      >
        {preview => (
          <div className="la-stack">
            <LevelChangeDiff preview={preview} />
            <EffectiveDatePicker value={day} onChange={setDay} />
          </div>
        )}
      </ChangePreview>
    </>
  );
}

/*
 * Keeps a list of burned regions in state and derives the burned area, the referral flags and the
 * fluid plan from it on every render, so the preview follows the shading without a stored copy
 * that could go stale. Clicks on the figures go through the chosen brush, while the rows of the
 * list change or drop one region directly. Saving first checks the draft, then builds the map from
 * it and sends it as a newly created record, even when an earlier map is being updated. The frame
 * around it draws the buttons and starts the save action that is defined here.
 */
import { CloseButton, Group, NativeSelect } from '@mantine/core';
import { useState } from 'react';
import { inOtherWords } from '#core/http/ApiError';
import { localMoment } from '#core/kit/dates';
import { useAction } from '#ui/data/useAction';
import { DateTimeInput } from '#ui/inputs/DateTimeInput';
import type { BurnRegion } from '../services/bodyMap';
import { bodyMapsService } from '../services/bodyMapsService';
import {
  type AgeBand,
  BODY_VIEWS,
  BURN_DEPTHS,
  BURN_FRACTIONS,
  type BurnDepth,
  figureForAgeBand,
  regionLabel,
} from '../services/bodyRegions';
import { burnReferralFlags, computeTbsa, parklandPlan, regionPercent } from '../services/burnRules';
import { BodyFigure } from '../shared/body-maps/BodyFigure';
import { WeightField } from '../shared/vitals/WeightField';
import { AgeBandChooser } from './AgeBandChooser';
import type { MapEditorProps } from './BodyMarksEditor';
import { BurnSummaryPanel } from './BurnSummaryPanel';
import { burnMap, burnProblem, mapSaveError, possibleWeight } from './bodyMapDraft';
import { DepthKey, DepthSwatch } from './DepthKey';
import { EditorFrame } from './EditorFrame';

/**
 * Stands beside the depths as one more brush value. Comparing with this constant lets the compiler
 * narrow the brush to a real depth before it is stored in a region.
 */
const CLEAR = 'clear';
/**
 * Select options carry text, so the fractions become strings here and the change handlers turn
 * them back with Number: 0.5 goes out as "0.5" and returns as 0.5.
 */
const FRACTIONS = BURN_FRACTIONS.map(({ value, label }) => ({ value: String(value), label }));
const SHORT_DEPTHS = BURN_DEPTHS.map(({ value, short }) => ({ value, label: short }));

/** Burned regions, shaded by depth and amount, with the burned area and the fluids worked out as one goes. */
export function BurnMapEditor({
  patientId,
  ageGroup,
  baseMap,
  encounter,
  onSaved,
  onCancel,
}: MapEditorProps) {
  // The regions are copied one by one, so the draft shares no objects with the saved map. The
  // initializer runs on mount only; a different base map arriving later does not reset the draft.
  const [regions, setRegions] = useState<BurnRegion[]>(
    () => baseMap?.burnRegions?.map(each => ({ ...each })) ?? [],
  );
  const [brush, setBrush] = useState<BurnDepth | typeof CLEAR>('deep_partial');
  const [fraction, setFraction] = useState(1);
  const [burnTime, setBurnTime] = useState(() => localMoment(baseMap?.burnTime));
  // Weight stays text while it is typed, with blank for none, and becomes a number only in the
  // derived values below.
  const [weight, setWeight] = useState(String(baseMap?.weightKg ?? ''));
  const [notes, setNotes] = useState(baseMap?.notes ?? '');
  const [chosenBand, setChosenBand] = useState<AgeBand | null>(null);

  // The band of the base map wins over the patient's present one, so updating an old map keeps the
  // body proportions it was drawn with. The chosen band counts only when both are absent. It is
  // kept out of this value so that the chooser stays on screen after a choice and can be
  // corrected.
  const knownBand = baseMap?.ageGroup ?? ageGroup;
  const band = knownBand ?? chosenBand;
  const draft = { regions, burnTime, weight };
  // A weight that can't be saved gives no plan either: grams typed as kilograms would be litres of fluid.
  const kilograms = possibleWeight(weight);
  const totals = computeTbsa(regions, band);

  // The check runs inside the action, so a problem in the draft is thrown and reaches the user the
  // same way as a refusal by the server. An empty string from the check means that the draft may
  // go out.
  const save = useAction(
    async () => {
      const problem = burnProblem(draft, band);
      if (problem) throw new Error(problem);
      const map = burnMap(draft, { baseMap, encounter, ageGroup, chosenBand, notes });
      // The catch hangs on the create call alone, so the message thrown for a bad draft above is
      // not reworded.
      return bodyMapsService.create(patientId, map).catch(error => {
        throw inOtherWords(error, mapSaveError(error, 'Failed to save the burn map.'));
      });
    },
    { onDone: onSaved },
  );

  // Works on the latest list through the updater form, which lets the shading step below drop and
  // append in one click without losing either change.
  const drop = (regionId: string) => setRegions(all => all.filter(each => each.regionId !== regionId));
  // Removing the region before adding it keeps at most one entry per region, or its area would
  // count twice. With head_back stored as full and another depth on the brush, the old entry goes
  // and a new one is appended with the current fraction. The clearing brush stops after the
  // removal. An earlier save error is wiped first, since the draft it spoke of has changed.
  const shade = (regionId: string) => {
    save.clearError();
    drop(regionId);
    if (brush !== CLEAR) setRegions(all => [...all, { regionId, depth: brush, fraction }]);
  };
  // Patches one region in place, so altering the amount leaves the depth alone and the reverse.
  const change = (regionId: string, part: Partial<BurnRegion>) =>
    setRegions(all => all.map(each => (each.regionId === regionId ? { ...each, ...part } : each)));

  // Share of the whole body: a region worth 9% that is half burned gives 9 * 0.5 = 4.5. The rows
  // are sorted by it and show it.
  const shareOf = (each: BurnRegion) => regionPercent(each.regionId, band) * each.fraction;
  const brushes = [
    ...BURN_DEPTHS,
    { value: CLEAR, label: 'Take the shading off a region', short: 'Clear region' },
  ] as const;

  // The plan gets the checked weight, not the typed text, and the same test decides whether weight
  // is reported as missing. The rows are sorted with toSorted, which returns a new array; sorting
  // in place would mutate state. Because the order follows the share, changing an amount can move
  // a row, and the region id as key keeps its controls attached to it.
  return (
    <EditorFrame
      kind="burn"
      isUpdate={Boolean(baseMap)}
      hint="Choose a depth, then click body regions to shade them. Click again with another depth to change it."
      notes={notes}
      notesPlaceholder="Cause (scald, flame, chemical, electrical), first aid given, inhalation signs"
      onNotes={setNotes}
      save={save}
      onCancel={onCancel}
      tools={
        <>
          {!knownBand && (
            <AgeBandChooser
              label="Age group (no date of birth on record — burn size depends on it)"
              value={chosenBand}
              onChange={setChosenBand}
            />
          )}
          <Group align="end" gap="md" mb="md">
            <div className="bm-brushes" role="radiogroup" aria-label="Burn depth">
              {brushes.map(({ value, label, short }) => (
                <label key={value} title={label} data-chosen={value === brush || undefined}>
                  <input
                    type="radio"
                    name="bm-brush"
                    checked={value === brush}
                    onChange={() => setBrush(value)}
                  />
                  {value !== CLEAR && <DepthSwatch depth={value} />}
                  {short}
                </label>
              ))}
            </div>
            <NativeSelect
              aria-label="Amount of region burned"
              data={FRACTIONS}
              value={fraction}
              onChange={event => setFraction(Number(event.target.value))}
              disabled={brush === CLEAR}
            />
          </Group>
        </>
      }
      figures={
        <>
          {BODY_VIEWS.map(view => (
            <BodyFigure
              key={view}
              view={view}
              figure={figureForAgeBand(band)}
              burnRegions={regions}
              actionLabel="Shade burn"
              onPlace={place => shade(place.regionId)}
            />
          ))}
          <DepthKey />
        </>
      }
    >
      <BurnSummaryPanel
        totals={totals}
        plan={parklandPlan(totals.tbsaPercent, kilograms, burnTime, band)}
        flags={burnReferralFlags(regions, totals)}
        missing={[kilograms ? [] : 'weight', burnTime ? [] : 'burnTime'].flat()}
        band={band}
        isPreview
      />
      <Group align="start">
        <DateTimeInput
          label="Time of burn"
          style={{ flex: '2 1 200px' }}
          value={burnTime}
          onChange={event => setBurnTime(event.target.value)}
        />
        <WeightField
          patientId={patientId}
          label="Weight (kg)"
          flex="1 1 110px"
          placeholder="Latest recorded"
          stored={baseMap?.weightKg}
          value={weight}
          onChange={kg => setWeight(String(kg))}
        />
      </Group>
      {regions.length > 0 && (
        <ul className="bm-burns">
          {regions
            .toSorted((a, b) => shareOf(b) - shareOf(a))
            .map(each => {
              // Names the controls of this row for screen readers. The share next to it is rounded
              // to one decimal for display, so 4.25 reads 4.3, while the sorting uses the
              // unrounded value.
              const label = regionLabel(each.regionId);
              return (
                <li key={each.regionId}>
                  <DepthSwatch depth={each.depth} />
                  <span>{label}</span>
                  <b>{Math.round(shareOf(each) * 10) / 10}%</b>
                  <CloseButton size="sm" aria-label={`Clear ${label}`} onClick={() => drop(each.regionId)} />
                  <NativeSelect
                    size="xs"
                    aria-label={`Depth: ${label}`}
                    data={SHORT_DEPTHS}
                    value={each.depth}
                    onChange={event => change(each.regionId, { depth: event.target.value as BurnDepth })}
                  />
                  <NativeSelect
                    size="xs"
                    aria-label={`Amount: ${label}`}
                    data={FRACTIONS}
                    value={each.fraction}
                    onChange={event => change(each.regionId, { fraction: Number(event.target.value) })}
                  />
                </li>
              );
            })}
        </ul>
      )}
    </EditorFrame>
  );
}

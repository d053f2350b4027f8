/*
 * Loads the ventilator settings of a stay and shows them in two ways: the last one as a line of
 * words, or all of them as a table. The hook sorts the newest to the front, and
 * LastVentilatorSetting relies on that when it takes the first entry. That component loads for
 * itself, while VentilatorTable and hasSettings work on a state their caller has loaded, so one
 * load can serve both.
 */
import { Text } from '@mantine/core';
import { asNumber, asText, idOf } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { Loaded } from '#ui/data/Loaded';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { type IcuVentilatorSetting, icuAdmissionsService } from '../services/icuAdmissionsService';
import { formatVitalNumber, VENTILATOR_FIELDS, VENTILATOR_MODES } from './icuVitals';
import { readAt } from './vitalsDay';

type VentilatorHistory = LoadedState<IcuVentilatorSetting[]>;

export const useVentilatorSettings = (stayId: string): VentilatorHistory =>
  useLoaded({
    choice: [stayId],
    // Sorts a copy by descending time. An entry without a readable time counts as 0 and ends up
    // last: times 100, none and 300 come out as 300, 100, none. Were it sorted to the front, it
    // would pass for the current setting.
    load: async signal =>
      (await icuAdmissionsService.getVentilatorHistory(stayId, signal)).toSorted(
        (a, b) => (readAt(b) ?? 0) - (readAt(a) ?? 0),
      ),
    changes: ['ventilatorSettings'],
  });

/**
 * The mode is a code that is looked up for its label; a code missing from VENTILATOR_MODES is
 * shown as it was stored instead of vanishing. Every other key is treated as a number. An empty
 * result becomes a dash in the table.
 */
const shownValue = (setting: IcuVentilatorSetting, key: string): string =>
  key === 'mode'
    ? (VENTILATOR_MODES.find(({ value }) => value === setting.mode)?.label ?? asText(setting.mode))
    : formatVitalNumber(setting[key]);

/** "Pressure Control (PC) · FiO₂ 40 % · PEEP 8 cmH₂O" */
const inWords = (setting: IcuVentilatorSetting): string =>
  VENTILATOR_FIELDS.filter(({ key }) => key === 'mode' || asNumber(setting[key]) !== undefined)
    .map(({ key, label, unit }) =>
      key === 'mode' ? shownValue(setting, key) : `${label} ${shownValue(setting, key)} ${unit}`,
    )
    .join(' · ');

/** How the ventilator was set last, beside the fields for the new settings. */
export function LastVentilatorSetting({ stayId }: { stayId: string }) {
  const { data, error } = useVentilatorSettings(stayId);
  // Undefined both before loading has finished and when nothing was ever set. In either case the
  // line stays empty.
  const last = data?.[0];
  // The error shows only when there is no data, so a reload that fails leaves the last known
  // setting in place.
  return (
    <Text size="sm" c="gray.7" mb="xs">
      {last && `Last set ${formatDateTime(last.recordedAt)}: ${inWords(last)}`}
      {!data && Boolean(error) && 'The earlier settings could not be loaded.'}
    </Text>
  );
}

/** Most patients breathe alone: nothing is shown of them. What could not be loaded may be there. */
export const hasSettings = ({ data, error }: VentilatorHistory): boolean =>
  data ? data.length > 0 : error !== null;

/** How the ventilator was set, the newest first. */
export function VentilatorTable({ from: settings }: { from: VentilatorHistory }) {
  // Loaded calls the inner function with the rows and is given the words for a failure. Header and
  // cells run over the same VENTILATOR_FIELDS, which keeps each value under its own heading.
  return (
    <Loaded from={settings} failed="The ventilator settings could not be loaded.">
      {rows => (
        <table className="icu-settings" aria-label="Ventilator Settings">
          <thead>
            <tr>
              <th>Recorded</th>
              {VENTILATOR_FIELDS.map(({ key, label, unit }) => (
                <th key={key}>
                  {label} {unit && <small>{unit}</small>}
                </th>
              ))}
              <th>By</th>
            </tr>
          </thead>
          <tbody>
            {rows.map(setting => (
              <tr key={idOf(setting) || setting.recordedAt}>
                <td>{formatDateTime(setting.recordedAt)}</td>
                {VENTILATOR_FIELDS.map(({ key }) => (
                  <td key={key}>{shownValue(setting, key) || '—'}</td>
                ))}
                <td>{asText(setting.recordedByName) || '—'}</td>
              </tr>
            ))}
          </tbody>
        </table>
      )}
    </Loaded>
  );
}

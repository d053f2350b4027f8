/*
 * Draws the settings of code lists as a table, for reading or for editing. It keeps no state: each
 * change builds a new array of rows and hands it to onChange, and the owner passes the result back
 * in. Changes to a single row are made here, while using a list and choosing the default or the
 * reporting list go through codeSetRules with all the rows.
 */
import { useId } from 'react';
import { SmallNumber } from '#ui/inputs/SmallNumber';
import type { CodeSetSettingRow } from '../services/codeSetsService';
import { setCodeSetUsed, setDefaultCodeSet, setReportingCodeSet } from './codeSetRules';
import './code-sets.css';

interface CodeSetRowsProps {
  /** "This facility's code sets" */
  label: string;
  /**
   * Never changed in place. They are drawn in the order given, so a new number in the order column
   * does not move a row by itself.
   */
  rows: readonly CodeSetSettingRow[];
  /** Left out while nothing is edited. */
  onChange?: (rows: CodeSetSettingRow[]) => void;
  /** How this editor calls its columns. */
  words?: { used: string; order: string };
  /** With the key of each list below its name. */
  keys?: boolean;
  /** Countries decide whether their reporting list can be dropped. */
  mandatory?: boolean;
  /** The country has decided on the reporting list. */
  reportingFixed?: boolean;
  /** A list that clinicians no longer see stays the default until another one is. */
  keepsHiddenDefault?: boolean;
}

/** Which lists of diagnosis codes are used, in which order, and what each is for. */
export function CodeSetRows(props: CodeSetRowsProps) {
  const { label, rows, onChange, keys, mandatory, reportingFixed, keepsHiddenDefault } = props;
  // Both words are replaced together or not at all.
  const { used, order } = props.words ?? { used: 'Used', order: 'Order' };
  // Radio buttons with the same name exclude one another across a page. A name of its own for each
  // table keeps two tables from clearing each other's choice.
  const group = useId();
  // Copies the row with this key and leaves the others as the same objects. Without onChange it
  // does nothing. Not meant for the default or the reporting list, where choosing one row concerns
  // the others.
  const set = (key: string, changes: Partial<CodeSetSettingRow>) =>
    onChange?.(rows.map(row => (row.codeSetKey === key ? { ...row, ...changes } : row)));
  return (
    <div className="crl-cs-scroll">
      <table className="crl-cs-table" aria-label={label}>
        <thead>
          <tr>
            <th>Code list</th>
            <th>{used}</th>
            <th>Shown to clinicians</th>
            <th>{order}</th>
            <th>Default</th>
            <th>Reporting</th>
            {mandatory && <th>Mandatory</th>}
          </tr>
        </thead>
        <tbody>
          {rows.map(row => {
            const { codeSetKey: key, isEnabled, isReportingSet, locked } = row;
            // A list without a name is called by its key, also in the labels for screen readers.
            const name = row.name || key;
            // A locked list can't be switched off or on, and a list that is not used can't be
            // shown to clinicians. Hiding a list also takes the default from it, unless
            // keepsHiddenDefault is set; no other list becomes the default in its place. When
            // nothing can be edited, the order is text and stays blank for unused lists. The
            // mandatory box can be changed only on the row that is the reporting list.
            return (
              <tr key={key} data-unused={!isEnabled || undefined}>
                <th scope="row">
                  {name}
                  {keys && (
                    <small>
                      {key}
                      {locked && ' · required by the country'}
                    </small>
                  )}
                </th>
                <td>
                  <input
                    type="checkbox"
                    aria-label={`Use ${name}`}
                    checked={isEnabled}
                    disabled={!onChange || locked}
                    onChange={event => onChange?.(setCodeSetUsed(rows, key, event.currentTarget.checked))}
                  />
                </td>
                <td>
                  <input
                    type="checkbox"
                    aria-label={`Show ${name} to clinicians`}
                    checked={row.showInPicker}
                    disabled={!onChange || !isEnabled}
                    onChange={({ currentTarget: { checked } }) =>
                      set(key, {
                        showInPicker: checked,
                        ...(!checked && !keepsHiddenDefault && { isPrimary: false }),
                      })
                    }
                  />
                </td>
                <td>
                  {onChange ? (
                    <SmallNumber
                      label={`Order of ${name}`}
                      max={1000}
                      value={String(row.searchPriority)}
                      onChange={searchPriority => set(key, { searchPriority })}
                    />
                  ) : (
                    isEnabled && row.searchPriority
                  )}
                </td>
                <td>
                  <input
                    type="radio"
                    name={`${group} default`}
                    aria-label={`${name} is the default`}
                    checked={row.isPrimary}
                    disabled={!onChange}
                    onChange={() => onChange?.(setDefaultCodeSet(rows, key))}
                  />
                </td>
                <td>
                  <input
                    type="radio"
                    name={`${group} reporting`}
                    aria-label={`${name} is the reporting list`}
                    checked={isReportingSet}
                    disabled={!onChange || reportingFixed}
                    onChange={() => onChange?.(setReportingCodeSet(rows, key))}
                  />
                </td>
                {mandatory && (
                  <td>
                    <input
                      type="checkbox"
                      aria-label={`${name} reporting is mandatory`}
                      checked={row.reportingMandatory}
                      disabled={!onChange || !isReportingSet}
                      onChange={event => set(key, { reportingMandatory: event.currentTarget.checked })}
                    />
                  </td>
                )}
              </tr>
            );
          })}
        </tbody>
      </table>
    </div>
  );
}

/** What still keeps the lists from being saved. */
export const CodeSetProblems = ({ of: problems }: { of: readonly string[] }) =>
  problems.length > 0 && (
    <ul className="crl-cs-problems" role="alert">
      {problems.map(problem => (
        <li key={problem}>{problem}</li>
      ))}
    </ul>
  );

/*
 * Draws the chosen medicines as a table, or a sentence while there are none. It holds no state:
 * the lines come from the owner's form, and a changed quantity, a change made by the owner's cells
 * or a removal goes back through onChange as a whole new array. The owner has to put that array
 * into its form, or the table stays as it was.
 */
import { CloseButton, Text } from '@mantine/core';
import type { ReactNode } from 'react';
import { asNumber } from '#core/kit/answers';
import { NumberField } from '#ui/inputs/NumberField';
import type { WardSupplyLine } from './wardSupplyRules';
import './ward-supply.css';

interface ChosenLinesProps {
  lines: readonly WardSupplyLine[];
  error?: ReactNode;
  /** Said while nothing is chosen. */
  none: string;
  /**
   * Titles for the cells that children draws and then for the quantity, in that order; the heading
   * over the remove buttons is added here. They serve as React keys, so no two may be alike.
   */
  columns: readonly string[];
  onChange: (lines: WardSupplyLine[]) => void;
  /** The cells before the quantity. */
  children: (line: WardSupplyLine, set: (changes: Partial<WardSupplyLine>) => void) => ReactNode;
}

/** The medicines that somebody has put on a list, each with its quantity. */
export function ChosenLines({ lines, error, none, columns, onChange, children }: ChosenLinesProps) {
  return (
    <>
      {error && (
        <Text data-problem size="sm" c="red.7" mb="xs">
          {error}
        </Text>
      )}
      {lines.length === 0 ? (
        <p className="ws-none">{none}</p>
      ) : (
        <table className="ws-lines">
          <thead>
            <tr>
              {columns.map(title => (
                <th key={title}>{title}</th>
              ))}
              <th aria-label="Remove" />
            </tr>
          </thead>
          <tbody>
            {lines.map(line => {
              // Finds its line by identity and swaps in a changed copy, leaving the others as they
              // are. Two calls from one event would both start from the same lines and the second
              // would undo the first, so changes that belong together go into one call.
              const set = (changes: Partial<WardSupplyLine>) =>
                onChange(lines.map(each => (each === line ? { ...each, ...changes } : each)));
              return (
                <tr key={line.of.key}>
                  {children(line, set)}
                  <td>
                    <NumberField
                      aria-label={`Quantity of ${line.of.medicineName}`}
                      size="xs"
                      w={90}
                      min={1}
                      decimals={0}
                      value={line.quantity}
                      onChange={quantity => set({ quantity: asNumber(quantity) ?? '' })}
                    />
                  </td>
                  <td>
                    <CloseButton
                      size="sm"
                      aria-label={`Remove ${line.of.medicineName}`}
                      onClick={() => onChange(lines.filter(each => each !== line))}
                    />
                  </td>
                </tr>
              );
            })}
          </tbody>
        </table>
      )}
    </>
  );
}

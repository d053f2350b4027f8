/*
 * Lists the concerns about the medicines in a cart and, as long as they are not fully checked,
 * says so with a way to check again.
 */
import { Button } from '@mantine/core';
import { NOT_CHECKED } from '../services/medicineChecks';
import { MedicineConcerns } from '../shared/MedicineConcerns';
import type { Sale } from './useSale';

/** What speaks against the medicines in a cart, under them. */
export function SaleWarnings({ sale: { lines, safety } }: { sale: Sale }) {
  if (lines.length === 0) return null;
  // Warnings are listed whether or not the check is complete, so those already found stay visible
  // beside the notice. The checking flag matters only while isChecked is false.
  const { warnings, isChecked, checking, checkAgain } = safety;
  return (
    <div className="sale-warnings">
      <MedicineConcerns of={warnings} />
      {!isChecked && (
        <p role="status">
          {checking ? (
            'Checking allergies and interactions…'
          ) : (
            <>
              <b>{NOT_CHECKED}</b>{' '}
              <Button size="compact-xs" variant="default" onClick={() => void checkAgain()}>
                Check again
              </Button>
            </>
          )}
        </p>
      )}
    </div>
  );
}

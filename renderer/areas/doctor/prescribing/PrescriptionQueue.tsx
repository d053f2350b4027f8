/*
 * Lists the queued medicines with quantity, cost and warning tags, and lets each one be edited or
 * removed. It holds no state: it reads `of.queue` and hands the actions back to `of.edit`, which
 * gets the whole line, and `of.remove`, which gets its id.
 */
import { ActionIcon } from '@mantine/core';
import { IconPencil, IconX } from '@tabler/icons-react';
import { PrescriptionLineCost } from '#areas/billing/shared/PrescriptionCost';
import { NOT_CHECKED } from '#areas/pharmacy/services/medicineChecks';
import { Tag } from '#ui/badges/Tag';
import { MedicineLine } from '#ui/clinical/MedicineLine';
import { gateOf } from './prescribeAndSign';
import { draftFacts } from './prescriptionDraft';
import type { Prescriptions } from './usePrescriptions';

/** The medicines that stand on the prescription. */
export function PrescriptionQueue({ of, busy }: { of: Prescriptions; busy: boolean }) {
  // The line being edited is marked with `data-open`; `|| undefined` leaves the attribute off the
  // others instead of writing `false`. `busy` locks both buttons, so the queue is not changed from
  // here during a send.
  return (
    <ul className="rx-queue" aria-label="Medicines on the prescription">
      {of.queue.map(line => {
        const { data } = line;
        // Blank or only spaces means that the pharmacy sets the quantity; 10 with the unit
        // `tablets` reads `10 tablets`.
        const quantity = data.quantityToDispense.trim();
        return (
          <li key={line.id} data-open={line.id === of.editing || undefined}>
            <MedicineLine of={draftFacts(data)} />
            <div>
              <span>
                {quantity ? `${quantity} ${data.quantityUnit}` : 'Quantity by the pharmacy'}
                <PrescriptionLineCost data={data} />{' '}
                {gateOf(data)?.kind === 'approval' && <Tag color="warning">Needs approval</Tag>}{' '}
                {!data.isChecked && <Tag color="warning">{NOT_CHECKED}</Tag>}
              </span>
              <ActionIcon aria-label={`Edit ${data.drug}`} disabled={busy} onClick={() => of.edit(line)}>
                <IconPencil size={16} />
              </ActionIcon>
              <ActionIcon
                aria-label={`Remove ${data.drug}`}
                disabled={busy}
                onClick={() => of.remove(line.id)}
              >
                <IconX size={16} />
              </ActionIcon>
            </div>
          </li>
        );
      })}
    </ul>
  );
}

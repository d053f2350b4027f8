/*
 * Works out an exposed infant's medicines from its prophylaxis, birth weight and age, and compares
 * them with the orders on the child's own record. Medicines without a current order can be sent to
 * the pharmacy by someone who may edit and prescribe. Sending reads the orders again first, places
 * what is still absent, then reloads the list shown here.
 */
import { Alert, Button, Text } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { useState } from 'react';
import { isCurrentMedicine } from '#areas/pharmacy/services/currentMedicines';
import { infantDoses } from '#core/clinical/hivDoses';
import { medicineFactsOf } from '#core/clinical/medicineFacts';
import { ageDaysOf } from '#core/clinical/vitalLimits';
import { formatDay } from '#core/kit/dates';
import { MedicineLine } from '#ui/clinical/MedicineLine';
import { useLoaded } from '#ui/data/useLoaded';
import { clinicDrugOf, clinicMedicines, isSameMedicine } from '../services/clinicMedicines';
import type { ExposedInfant } from '../services/hivRecords';
import { SendMedicines } from '../shared/SendMedicines';
import type { HivClient } from './hivContext';

interface InfantMedicinesProps {
  client: HivClient;
  infant: ExposedInfant;
}

/** What protects an exposed infant, in the dose of its weight at birth, and whether the pharmacy has it. */
export function InfantMedicines({ client, infant }: InfantMedicinesProps) {
  const { patientId, prophylaxis, birthWeightKg, dob, name } = infant;
  const [isSending, setIsSending] = useState(false);
  // An age that can't be worked out counts as 0 days.
  const { lines, problem } = infantDoses(prophylaxis, birthWeightKg, ageDaysOf({ dateOfBirth: dob }) ?? 0);
  // Nothing is loaded for a child without a record or without doses. The hook stands before the
  // early returns below because React needs the same hooks on every render.
  const orders = useLoaded({
    choice: [patientId],
    when: patientId !== '' && lines.length > 0,
    load: signal => clinicMedicines.ordersOf(patientId, signal),
    changes: ['medications'],
  });
  // A problem replaces the whole display, even if lines came with it.
  if (problem)
    return (
      <div className="hv-infant">
        <Note>{problem}</Note>
      </div>
    );
  if (lines.length === 0) return null;
  const drugs = lines.map(line => clinicDrugOf({ ...line }));
  // Orders that are no longer current don't count. Until the orders have loaded this finds nothing
  // and every drug looks missing, which is why the send button waits for orders.data.
  const standing = (medicationName: string) =>
    orders.data?.find(each => isCurrentMedicine(each) && isSameMedicine(each.medicationName, medicationName));
  const missing = drugs.filter(drug => !standing(drug.medicationName));
  const maySend = client.canEdit && client.patient.canPrescribe;
  // The high-risk notice looks at all drugs, not just the missing ones: if zidovudine is already
  // ordered and only another drug is left to send, it stays away.
  return (
    <div className="hv-infant">
      {drugs.map(drug => {
        // An existing order is shown in place of the calculated dose, so the line tells what was
        // actually ordered.
        const order = standing(drug.medicationName);
        return (
          <p key={drug.medicationName}>
            <MedicineLine of={medicineFactsOf(order ?? drug)} inline />
            {order && <small> ordered {formatDay(order.prescribedAt)}</small>}
          </p>
        );
      })}
      {patientId === '' ? (
        <Note>The child has no record of its own here: register the birth, then prescribe it there.</Note>
      ) : orders.data === undefined ? (
        <Note>
          {orders.error ? 'Whether it is ordered already could not be loaded.' : 'Looking for its orders…'}
        </Note>
      ) : (
        missing.length > 0 &&
        (maySend ? (
          <Button size="xs" variant="light" onClick={() => setIsSending(true)}>
            Send to pharmacy
          </Button>
        ) : (
          <Note>Not ordered yet: a prescriber has to send it to the pharmacy.</Note>
        ))
      )}
      {isSending && (
        <SendMedicines
          patientId={patientId}
          name={name || 'Infant'}
          medicines={missing}
          notice={
            infant.risk.level === 'high' &&
            !drugs.some(({ medicationName }) => medicationName === 'zidovudine') && (
              <Alert role="alert" color="red" icon={<IconAlertTriangle size={18} />} p="xs" mb="sm">
                High-risk exposure: this alone is too little. Choose AZT + NVP as the prophylaxis first.
              </Alert>
            )
          }
          submit="Send to pharmacy"
          {...client.writes.after(() => setIsSending(false))}
          send={async reasons => {
            // A colleague may have sent them meanwhile, or the press before this one a part of them.
            const now = await clinicMedicines.ordersOf(patientId);
            const isThere = (medicationName: string) =>
              now.some(
                each => isCurrentMedicine(each) && isSameMedicine(each.medicationName, medicationName),
              );
            // Orders go out one by one, and a failure stops the loop with the earlier ones already
            // placed. If the second of two fails, the next press finds the first among the fresh
            // orders and sends only the second.
            for (const drug of missing)
              if (!isThere(drug.medicationName))
                await clinicMedicines.orderOne(patientId, drug, reasons[drug.medicationName]);
            await orders.reload();
            return { warnings: [`Sent to pharmacy for ${name || 'the infant'}.`] };
          }}
          onClose={() => setIsSending(false)}
        />
      )}
    </div>
  );
}

const Note = ({ children }: { children: string }) => (
  <Text size="sm" c="dimmed">
    {children}
  </Text>
);

/*
 * Pairs a scan field, which looks a code up and shows the answer as text, with a money field whose
 * amount is kept in state.
 */
import { SimpleGrid } from '@mantine/core';
import { useState } from 'react';
import { MoneyInput } from '#ui/inputs/MoneyInput';
import { ScanField, type Scanned } from '#ui/inputs/ScanField';

/**
 * Keys must be in capitals, since the lookup raises the scanned code first: 'lab0042' finds
 * LAB0042. An unknown code resolves with a warning and doesn't reject.
 */
const SAMPLES: Record<string, string> = { LAB0042: 'Mary Kila, 12 May 1980, purple tube' };

const findSample = async (code: string): Promise<Scanned> =>
  SAMPLES[code.toUpperCase()]
    ? { text: `Found: ${SAMPLES[code.toUpperCase()]}` }
    : { text: `No sample has the code ${code}.`, color: 'warning' };

export function CounterFieldsExample() {
  const [amount, setAmount] = useState<number | string>(1250);
  return (
    <SimpleGrid component="main" cols={2} p="lg" bg="white" maw={640}>
      <ScanField label="Sample" placeholder="Scan or type its code" everywhere onScan={findSample} />
      <MoneyInput label="Amount received" value={amount} onChange={setAmount} />
    </SimpleGrid>
  );
}

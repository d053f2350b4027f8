import { useEffect, useState } from 'react';
import { keptItem } from '#core/cache/keptItem';
import { asNumber, asText, inside, isRecord } from '#core/kit/answers';
import { labRequestsService } from '../../services/labRequestsService';
import { localBarcode } from './specimenChoices';

const WEEK = 7 * 86_400_000;

/** Codes that stand on printed labels, until their samples are collected. They name nobody. */
const printed = keptItem('velto_lab_printed_barcodes', stored =>
  Object.fromEntries(
    Object.entries(isRecord(stored) ? stored : {})
      .map(
        ([id, entry]) =>
          [id, { code: asText(inside(entry).code), at: asNumber(inside(entry).at) ?? 0 }] as const,
      )
      .filter(([, { code, at }]) => code && Date.now() - at < WEEK),
  ),
);

/** A label with this code is about to stick on a tube: the request keeps it. */
export const keepPrintedBarcode = (requestId: string, code: string): void =>
  void printed.write({ ...printed.read(), [requestId]: { code, at: Date.now() } });

/** Its sample is there: another one that is taken later needs a code of its own. */
export function forgetPrintedBarcode(requestId: string): void {
  const { [requestId]: _, ...others } = printed.read();
  printed.write(others);
}

/** The barcode of each request that is chosen: the one on its printed label, else a new one of the server or this device. */
export function useBarcode(requestId: string) {
  const [given, setGiven] = useState({ requestId: '', barcode: '' });
  useEffect(() => {
    if (!requestId) return;
    let isCurrent = true;
    const take = (barcode: string) => {
      if (isCurrent) setGiven({ requestId, barcode: barcode || localBarcode() });
    };
    const known = printed.read()[requestId]?.code;
    if (known) take(known);
    else labRequestsService.generateBarcode().then(take, () => take(''));
    return () => {
      isCurrent = false;
      // The same request may need another sample later, and that one a code of its own.
      setGiven({ requestId: '', barcode: '' });
    };
  }, [requestId]);
  const isHere = given.requestId === requestId;
  return {
    barcode: isHere ? given.barcode : '',
    generating: requestId !== '' && !isHere,
    setBarcode: (barcode: string) => setGiven({ requestId, barcode }),
  };
}

import { useEffect, useState } from 'react';
import { labRequestsService } from '../../services/labRequestsService';
import { localBarcode } from './specimenChoices';

/** A new barcode for each request that is chosen, from the server or else from this device. */
export function useBarcode(requestId: string) {
  const [given, setGiven] = useState({ requestId: '', barcode: '' });
  useEffect(() => {
    if (!requestId) return;
    let isCurrent = true;
    const take = (barcode: string) => {
      if (isCurrent) setGiven({ requestId, barcode: barcode || localBarcode() });
    };
    labRequestsService.generateBarcode().then(take, () => take(''));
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

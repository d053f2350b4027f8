import { useState } from 'react';
import type { SampleRow } from '../collection/sampleRules';
import type { TestNames } from '../services/labCatalogService';
import { CriticalNotificationDialog } from './CriticalNotificationDialog';
import type { Instrument } from './instruments';
import { EMPTY_RESULTS, ResultForm } from './ResultForm';
import type { ResultEntryRow } from './resultRules';
import type { CriticalResultNotice, SavedResults } from './saveResults';

interface ResultEntryDialogProps {
  sample: SampleRow;
  names: TestNames;
  instruments: readonly Instrument[];
  findTube: (code: string) => SampleRow | undefined;
  /** The server keeps the saved results back, and says why. */
  onHeldBack: (reason: string) => void;
  onClose: () => void;
}

const keyOf = ({ resultId, testName }: CriticalResultNotice) => `${resultId} ${testName}`;

/** Enters what was found in a sample, and has somebody told of what is critical before anything else. */
export function ResultEntryDialog(props: ResultEntryDialogProps) {
  const { onClose, onHeldBack } = props;
  const [draft, setDraft] = useState(EMPTY_RESULTS);
  const [toTell, setToTell] = useState<SavedResults & { lines: readonly ResultEntryRow[] }>();
  const [told, setTold] = useState<ReadonlyMap<string, string>>(new Map());
  if (toTell) {
    return (
      <CriticalNotificationDialog
        {...props}
        saved={toTell}
        onDone={() => {
          setTold(
            new Map([...told, ...toTell.notices.map(notice => [keyOf(notice), notice.value] as const)]),
          );
          setToTell(undefined);
          // What could not be saved is still there to be sent again.
          if (!toTell.failure) onClose();
        }}
      />
    );
  }
  return (
    <ResultForm
      {...props}
      draft={draft}
      onDraft={setDraft}
      onSaved={(saved, lines) => {
        if (saved.heldBack) onHeldBack(saved.heldBack);
        // Saved once more after a failure, a value that was told already is no news.
        const notices = saved.notices.filter(notice => told.get(keyOf(notice)) !== notice.value);
        if (notices.length > 0) setToTell({ ...saved, notices, lines });
        else if (!saved.failure) onClose();
      }}
    />
  );
}

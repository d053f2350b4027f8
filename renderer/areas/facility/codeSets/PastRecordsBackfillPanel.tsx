/*
 * Counts past records that lack code-list codes and, once confirmed, codes them batch by batch.
 * The preview decides what is said and whether a run is offered; codePastRecords does the looping
 * and reports through callbacks. While it runs, progress replaces the preview, and the parent is
 * told so that the lists can be held still. Afterwards the result stays until dismissed and the
 * preview is loaded anew.
 */
import { Button } from '@mantine/core';
import { useEffect, useRef, useState } from 'react';
import { LoadFailed, Oldness } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { PageCard } from '#ui/page/PageCard';
import { codeSetsService } from '../services/codeSetsService';
import { codePastRecords, describeBackfillProgress, summariseBackfillPreview } from './backfillRules';
import { type Status, StatusLine } from './StatusLine';
import './code-sets.css';

interface PastRecordsBackfillPanelProps {
  /** Another one after each change of the settings: the past records are then counted anew. */
  version: number;
  /** The lists stay as they are while records get their codes. */
  onRunning: (runs: boolean) => void;
}

/** Gives records that were saved before the facility chose its lists the codes that they would get today. */
export function PastRecordsBackfillPanel({ version, onRunning }: PastRecordsBackfillPanelProps) {
  // Present only during a run, and so decides between the progress bar and the preview text.
  const [progress, setProgress] = useState<{ coded: number; total: number }>();
  const [isStopping, setStopping] = useState(false);
  const [result, setResult] = useState<Status>();
  // A ref, not state: the running loop keeps the callbacks of the render that started it and would
  // go on seeing an old state value. isStopping beside it serves just the button.
  const stop = useRef(false);
  useEffect(() => {
    // Cleared on mount as well, because the cleanup may have run before on the same ref, as in
    // React's strict mode.
    stop.current = false;
    // Whoever leaves can carry on later; two runs at once would count twice.
    return () => {
      stop.current = true;
    };
  }, []);
  const prompt = usePrompt();
  const preview = useLoaded({ choice: [version], load: codeSetsService.getBackfillPreview });
  // Undefined while no preview has arrived; then there is no button and nothing to confirm.
  const said = summariseBackfillPreview(preview.data);

  const run = useAction(
    async (total: number) => {
      // A stop from an earlier run would otherwise end this one early.
      stop.current = false;
      setStopping(false);
      setResult(undefined);
      setProgress({ coded: 0, total });
      onRunning(true);
      // A failed batch comes back as an ordinary result text rather than as an exception, so the
      // lines below still clear the progress and release the lists.
      const end = await codePastRecords({
        runBatch: cursor => codeSetsService.runBackfillBatch(cursor),
        isStopped: () => stop.current,
        // The total stays as counted at the start, so coded can pass it. With 1,200 coded of 1,000
        // the bar takes 1,200 as its maximum; the 1 there keeps the maximum above zero.
        onCoded: coded => setProgress({ coded, total }),
      });
      setResult(end);
      setProgress(undefined);
      onRunning(false);
    },
    { reload: preview, done: false },
  );
  const ask = async () => {
    if (!said) return;
    const agreed = await prompt.confirm({
      title: 'Code past records?',
      message: `${said.summary} Each gets the codes it would get if saved today with this facility’s code lists. Their own ICD-10 codes don’t change. This can take a while; you can stop and carry on later.`,
      confirmLabel: 'Code past records',
    });
    if (agreed) await run.run(said.total);
  };

  return (
    <PageCard
      title="Past records"
      tools={
        !run.busy &&
        preview.data?.canRun &&
        Boolean(said?.total) && (
          <Button size="xs" onClick={ask}>
            Code past records
          </Button>
        )
      }
    >
      <div className="crl-cs-stack">
        <p className="crl-cs-note">
          Records saved before this facility’s code lists were set up get their codes here.
        </p>
        <StatusLine of={result} onDismiss={() => setResult(undefined)} />
        {progress ? (
          <>
            <progress
              className="crl-cs-run"
              aria-label="Past records"
              max={Math.max(progress.total, progress.coded, 1)}
              value={progress.coded}
            />
            <div className="crl-cs-tools" style={{ justifyContent: 'space-between' }}>
              <span role="status">{describeBackfillProgress(progress.coded, progress.total)}</span>
              <Button
                variant="default"
                size="xs"
                disabled={isStopping}
                onClick={() => {
                  // The ref ends the loop after the batch under way; the state disables the button
                  // until then.
                  stop.current = true;
                  setStopping(true);
                }}
              >
                {isStopping ? 'Stopping…' : 'Stop'}
              </Button>
            </div>
          </>
        ) : said ? (
          <>
            <Oldness from={preview} failed="Past records could not be checked." />
            <p>{said.summary}</p>
            {!preview.data?.canRun && said.total > 0 && <p>{preview.data?.reason}</p>}
            {said.reach && <p>{said.reach}</p>}
            {said.missed && <p className="crl-cs-note">{said.missed}</p>}
            {said.warning && <p className="crl-cs-wrong">{said.warning}</p>}
          </>
        ) : preview.error ? (
          <LoadFailed
            what="Past records could not be checked."
            error={preview.error}
            onRetry={preview.reload}
          />
        ) : (
          <p role="status">Checking past records…</p>
        )}
      </div>
    </PageCard>
  );
}

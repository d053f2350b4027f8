/*
 * Shows one dialog at a time around the GP captures: the list of a day, the form for a new
 * capture, or what was just sent. The step held by useCaptureView decides which one is drawn. The
 * form hands its values on through onSent, and the done step carries them along so that the
 * success text can show them. Facilities are loaded here once for both the form and the success
 * step.
 */
import { Button } from '@mantine/core';
import { useState } from 'react';
import { counted } from '#core/display/counts';
import { Loaded } from '#ui/data/Loaded';
import { useToday } from '#ui/data/useToday';
import { Dialog } from '#ui/dialogs/Dialog';
import { DateInput } from '#ui/inputs/DateInput';
import type { GpCapture } from '../services/gpCapture';
import { captureCount } from './captureRules';
import { GpCaptureDetailModal } from './GpCaptureDetailModal';
import { GpCaptureForm } from './GpCaptureForm';
import { GpCaptureHistoryCard } from './GpCaptureHistoryCard';
import { GpCaptureSuccessStep } from './GpCaptureSuccessStep';
import { useCaptureFacilities, useCaptures, useCaptureView } from './useCapture';
import './capture.css';

interface GpCapturePageProps {
  isOpen: boolean;
  onClose: () => void;
}

/** Where practices count their cases of a day. It opens on what was captured today. */
export const GpCapturePage = ({ isOpen, onClose }: GpCapturePageProps) =>
  isOpen ? <CaptureWindow onClose={onClose} /> : null;

/**
 * Mounted only while the page is open, so closing it drops the chosen day, the step and the
 * capture on view.
 */
function CaptureWindow({ onClose }: { onClose: () => void }) {
  const today = useToday();
  // Empty stands for today: the list follows useToday until a day is picked, and again once the
  // field is cleared.
  const [chosen, setChosen] = useState('');
  const day = chosen || today;
  const [view, setView] = useCaptureView();
  const [shown, setShown] = useState<GpCapture>();
  const facilities = useCaptureFacilities();
  // Asked for on the list step only. The empty facility lets the captures of all facilities in.
  const captures = useCaptures(day, '', view.step === 'list');
  const list = () => setView({ step: 'list' });

  if (view.step === 'form')
    return (
      <GpCaptureForm
        facilities={facilities}
        onBack={list}
        onClose={onClose}
        onSent={(form, waits) => setView({ step: 'done', form, waits })}
      />
    );
  // This check narrows view to the variant that has form and waits, which is why it can be spread
  // into the success step.
  if (view.step === 'done')
    return (
      <Dialog
        title="New GP Capture"
        size={560}
        onClose={onClose}
        foot={
          <>
            <Button variant="default" onClick={list}>
              All captures
            </Button>
            <Button onClick={onClose}>Done</Button>
          </>
        }
      >
        <GpCaptureSuccessStep {...view} facilities={facilities.data ?? []} />
      </Dialog>
    );
  // Undefined until the captures are loaded. A capture without a total adds 0, so 4, none and 3
  // give 7.
  const total = captures.data?.reduce((sum, { totalCases = 0 }) => sum + totalCases, 0);
  return (
    <Dialog
      title="GP Captures"
      size={760}
      onClose={onClose}
      foot={
        <div className="sgc-foot">
          <p>
            {captures.data && (
              <>
                <strong>{captureCount(total)}</strong> cases in {counted(captures.data.length, 'capture')}
              </>
            )}
          </p>
          <Button onClick={() => setView({ step: 'form' })}>New capture</Button>
        </div>
      }
    >
      <DateInput label="Day" w={170} mb="md" value={day} onChange={event => setChosen(event.target.value)} />
      <Loaded
        from={captures}
        failed="The captures could not be loaded."
        empty={day === today ? 'No captures today yet' : 'No captures on this day'}
      >
        {rows => (
          <div className="sgc-cards">
            {rows.map(capture => (
              <GpCaptureHistoryCard key={capture._id} capture={capture} onView={() => setShown(capture)} />
            ))}
          </div>
        )}
      </Loaded>
      {shown && <GpCaptureDetailModal capture={shown} onClose={() => setShown(undefined)} />}
    </Dialog>
  );
}

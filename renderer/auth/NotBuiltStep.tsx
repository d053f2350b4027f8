import { Button } from '@mantine/core';
import type { ReactNode } from 'react';
import { AuthFrame } from './shared/AuthFrame';

interface WayBack {
  onBack?: () => void;
  onGoToDashboard?: () => void;
  goTo?: (step: 'orgSelect') => void;
}

/** Stands in for a step of the set-up that does not exist yet. */
export function notBuiltStep(title: string): (props: WayBack) => ReactNode {
  return ({ onBack, onGoToDashboard, goTo }) => (
    <AuthFrame title={title} text="This step is not available yet.">
      <Button fullWidth size="md" onClick={onBack ?? onGoToDashboard ?? (() => goTo?.('orgSelect'))}>
        {onGoToDashboard ? 'Take me to the dashboard' : 'Back'}
      </Button>
    </AuthFrame>
  );
}

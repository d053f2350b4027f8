/*
 * Loads the styles and wraps a page in the query store, the Mantine theme and the host for
 * prompts. The own style sheets come after Mantine's, so that they win where rules weigh the same.
 */
import '@fontsource-variable/inter/wght.css';
import '@mantine/core/styles.css';
import '@mantine/dates/styles.css';
import './theme.css';
import './text.css';
import { MantineProvider } from '@mantine/core';
import { type QueryClient, QueryClientProvider } from '@tanstack/react-query';
import type { ReactNode } from 'react';
import { stopLostClicks } from '#ui/dialogs/lostClicks';
import { PromptHost } from '#ui/dialogs/PromptHost';
import { queryClient } from './queryClient';
import { cssVariables, theme } from './theme';

// Runs once when the module loads, however many providers are mounted.
stopLostClicks();

interface VeltoProviderProps {
  children: ReactNode;
  /** A store of its own, for tests. */
  client?: QueryClient;
}

/** Stands around every page root: look, loaded answers and questions. */
export function VeltoProvider({ children, client = queryClient }: VeltoProviderProps) {
  // Prompts stand inside both providers and so share theme and store.
  return (
    <QueryClientProvider client={client}>
      <MantineProvider theme={theme} cssVariablesResolver={cssVariables} forceColorScheme="light">
        <PromptHost>{children}</PromptHost>
      </MantineProvider>
    </QueryClientProvider>
  );
}

/*
 * Puts a zoom bar above the pages of a PDF and swaps them for an error text when the document or
 * one of its pages fails. The zoom lives here and goes down to the pages; the page count and
 * failures come back through callbacks and are stored with the blob they concern. The pages are a
 * separately loaded module, so a fallback text stands in until it arrives.
 */
import { Button, Group, Text } from '@mantine/core';
import { useState } from 'react';
import { counted } from '#core/display/counts';
import { Awaited, screen } from '#ui/shell/screen';

const PdfPages = screen(async () => (await import('./PdfPages')).default);

/**
 * Quarters are exact in binary, so stepping away and back gives exactly 1 again and the
 * comparisons with 1 and with both limits can be strict.
 */
const [SMALLEST, LARGEST, STEP] = [0.5, 3, 0.25];

interface PdfCanvasViewerProps {
  blob: Blob;
  /** What assistive technology calls it. */
  title?: string;
  height?: string;
}

/** The pages of a PDF in the page itself, with their zoom. */
export function PdfCanvasViewer({ blob, title = 'PDF', height = '78vh' }: PdfCanvasViewerProps) {
  const [zoom, setZoom] = useState(1);
  const [opened, setOpened] = useState<{ blob: Blob; pages: number; failed?: boolean }>();
  // A result for an earlier blob is ignored, so a new blob starts without the old page count or
  // the old failure.
  const state = opened?.blob === blob ? opened : undefined;
  const fail = () => setOpened({ blob, pages: 0, failed: true });
  // Clamped at both ends: from 2.75 a step up gives 3, and another would stay at 3.
  const step = (by: number) => setZoom(Math.min(LARGEST, Math.max(SMALLEST, zoom + by)));
  return (
    <>
      <Group gap="xs" mb="xs" mih={30}>
        <Text size="sm" c="gray.7" flex={1} role="status">
          {state && !state.failed && counted(state.pages, 'page')}
        </Text>
        <Button.Group>
          <Button
            variant="default"
            size="xs"
            aria-label="Zoom out"
            disabled={zoom <= SMALLEST}
            onClick={() => step(-STEP)}
          >
            −
          </Button>
          <Button.GroupSection variant="default" size="xs" miw={56} aria-live="polite">
            {Math.round(zoom * 100)}%
          </Button.GroupSection>
          <Button
            variant="default"
            size="xs"
            aria-label="Zoom in"
            disabled={zoom >= LARGEST}
            onClick={() => step(STEP)}
          >
            +
          </Button>
        </Button.Group>
        <Button
          variant="default"
          size="xs"
          disabled={zoom === 1}
          title={zoom === 1 ? 'The page is as wide as this window' : undefined}
          onClick={() => setZoom(1)}
        >
          Fit width
        </Button>
      </Group>
      <div style={{ height, background: 'var(--velto-page)', borderRadius: 8 }}>
        {state?.failed ? (
          <Text role="alert" c="red.8" p="md">
            Could not show the PDF. Use Save PDF to open it.
          </Text>
        ) : (
          <Awaited fallback={<Text p="md">Preparing the preview...</Text>}>
            <PdfPages
              blob={blob}
              name={title}
              zoom={zoom}
              onOpened={pages => setOpened({ blob, pages })}
              onFailed={fail}
              onPageFailed={fail}
            />
          </Awaited>
        )}
      </div>
    </>
  );
}

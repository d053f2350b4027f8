/*
 * Lets somebody draw on a canvas and hands the drawing to the parent as a PNG data URL. The
 * strokes themselves live in the canvas; the parent's value decides whether the hint or the Clear
 * button shows. A press starts a stroke, moves extend it, and its end reports the picture.
 */
import { Button, Input } from '@mantine/core';
import { type PointerEvent, useEffect, useId, useRef } from 'react';

interface SignaturePadProps {
  label: string;
  /** What was drawn, as a picture; an empty text when nothing is. */
  value: string;
  onChange: (picture: string) => void;
}

// As many pixels as a signature of this size needs on paper.
const SHARPNESS = 3;

/** Draws a signature with the pen, a finger or the mouse. */
export function SignaturePad({ label, value, onChange }: SignaturePadProps) {
  const id = useId();
  const canvas = useRef<HTMLCanvasElement>(null);
  // Where the stroke has got to, in canvas pixels; undefined while no stroke is under way. A ref,
  // since moving the pen need not render anything.
  const last = useRef<{ x: number; y: number }>(undefined);
  // The picture at mounting, drawn back once. Later values are not drawn, as they come from this
  // canvas anyway.
  const first = useRef(value);

  // Setting the width or height of a canvas wipes it, so the size comes before the earlier
  // picture, and the effect runs once.
  useEffect(() => {
    const paper = canvas.current;
    if (!paper) return;
    paper.width = paper.clientWidth * SHARPNESS;
    paper.height = paper.clientHeight * SHARPNESS;
    if (!first.current) return;
    const drawn = new Image();
    drawn.onload = () => paper.getContext('2d')?.drawImage(drawn, 0, 0);
    drawn.src = first.current;
  }, []);

  const pointOf = (event: PointerEvent<HTMLCanvasElement>) => {
    const box = event.currentTarget.getBoundingClientRect();
    // Turns screen coordinates into canvas pixels: a pointer 20 pixels from the left edge lands at
    // x = 60.
    return { x: (event.clientX - box.left) * SHARPNESS, y: (event.clientY - box.top) * SHARPNESS };
  };
  const draw = (event: PointerEvent<HTMLCanvasElement>) => {
    const from = last.current;
    const context = canvas.current?.getContext('2d');
    if (!from || !context) return;
    const to = pointOf(event);
    context.lineWidth = 2 * SHARPNESS;
    context.lineCap = 'round';
    context.strokeStyle = '#0f172a';
    context.beginPath();
    context.moveTo(from.x, from.y);
    context.lineTo(to.x, to.y);
    context.stroke();
    last.current = to;
  };
  // Reports once per stroke and not per move, since encoding the picture is costly. Without a
  // stroke under way it does nothing.
  const end = () => {
    if (!last.current) return;
    last.current = undefined;
    onChange(canvas.current?.toDataURL('image/png') ?? '');
  };

  return (
    <Input.Wrapper label={label} labelElement="div" labelProps={{ id }}>
      <div className="md-signature">
        <canvas
          ref={canvas}
          role="img"
          aria-labelledby={id}
          onPointerDown={event => {
            if (event.button !== 0) return;
            // Capturing keeps moves and the release coming to the canvas when the pointer slips
            // over its edge, so the stroke still ends.
            event.currentTarget.setPointerCapture(event.pointerId);
            last.current = pointOf(event);
            draw(event);
          }}
          onPointerMove={draw}
          onPointerUp={end}
          onPointerCancel={end}
        />
        {!value && <span aria-hidden="true">Sign here</span>}
        {value && (
          <Button
            variant="subtle"
            color="gray"
            size="compact-sm"
            onClick={() => {
              const paper = canvas.current;
              paper?.getContext('2d')?.clearRect(0, 0, paper.width, paper.height);
              onChange('');
            }}
          >
            Clear
          </Button>
        )}
      </div>
    </Input.Wrapper>
  );
}

import { Button, Input, Text } from '@mantine/core';
import { type PointerEvent, type Ref, useEffect, useId, useImperativeHandle, useRef, useState } from 'react';
import { getUserDisplayName } from '#core/display/names';
import { asText, firstOf } from '#core/kit/answers';
import { formatDateTime, timeNow } from '#core/kit/dates';
import { getCurrentUser, getFacilityName } from '#core/session/sessionStore';
import { INK, type SignatureMetadata, signatureFile, writeSignature } from './signaturePicture';
import './signature-pad.css';

/** What a form asks the pad for when it saves. */
export interface SignatureHandle {
  /** A PNG data address; empty when nothing is signed. */
  toDataURL: () => string;
  toFile: (name: string) => File | undefined;
  /** Signed by name and not drawn. */
  isElectronic: boolean;
  getSignatureMetadata: () => SignatureMetadata | undefined;
  clear: () => void;
}

interface SignaturePadProps {
  /** Who signs, and for what. */
  label?: string;
  /** What was drawn before, as a picture; an empty text when nothing is. */
  value?: string;
  onChange?: (picture: string) => void;
  onSignedChange?: (isSigned: boolean) => void;
  placeholder?: string;
  /** Lets the person who is signed in sign by name instead of drawing. */
  showESignature?: boolean;
  /** Kept with an electronic signature. */
  encounterId?: string;
  error?: string;
  disabled?: boolean;
  ref?: Ref<SignatureHandle>;
}

// As many pixels as a signature of this size needs on paper.
const SHARPNESS = 3;

function metadataOfNow(encounterId?: string): SignatureMetadata {
  const user = getCurrentUser();
  return {
    signedBy: getUserDisplayName(user ?? {}),
    designation: asText(firstOf(user?.designation, user?.specialization, user?.role)),
    facility: getFacilityName() ?? '',
    signedAt: timeNow().toISOString(),
    ...(encounterId && { encounterId }),
  };
}

/** Draws where the pointer goes, and hands over the picture after each stroke. */
function usePen(isOff: boolean, onStroke: (picture: string) => void) {
  const last = useRef<{ x: number; y: number }>(undefined);
  const pointOf = (event: PointerEvent<HTMLCanvasElement>) => {
    const box = event.currentTarget.getBoundingClientRect();
    return { x: (event.clientX - box.left) * SHARPNESS, y: (event.clientY - box.top) * SHARPNESS };
  };
  const draw = (event: PointerEvent<HTMLCanvasElement>) => {
    const from = last.current;
    const context = event.currentTarget.getContext('2d');
    if (!from || !context) return;
    const to = pointOf(event);
    context.lineWidth = 2 * SHARPNESS;
    context.lineCap = 'round';
    context.strokeStyle = INK;
    context.beginPath();
    context.moveTo(from.x, from.y);
    context.lineTo(to.x, to.y);
    context.stroke();
    last.current = to;
  };
  const end = (event: PointerEvent<HTMLCanvasElement>) => {
    if (!last.current) return;
    last.current = undefined;
    onStroke(event.currentTarget.toDataURL('image/png'));
  };
  return {
    onPointerDown: (event: PointerEvent<HTMLCanvasElement>) => {
      if (event.button !== 0 || isOff) return;
      event.currentTarget.setPointerCapture(event.pointerId);
      last.current = pointOf(event);
      draw(event);
    },
    onPointerMove: draw,
    onPointerUp: end,
    onPointerCancel: end,
  };
}

/** Takes a signature, drawn with the pen, a finger or the mouse, or given by name. */
export function SignaturePad(props: SignaturePadProps) {
  const { label, value = '', onChange, onSignedChange, placeholder = 'Sign here' } = props;
  const { showESignature = false, encounterId, error, disabled, ref } = props;
  const id = useId();
  const canvas = useRef<HTMLCanvasElement>(null);
  const picture = useRef(value);
  const [isSigned, setIsSigned] = useState(value !== '');
  const [electronic, setElectronic] = useState<SignatureMetadata>();

  useEffect(() => {
    const paper = canvas.current;
    if (!paper) return;
    paper.width = paper.clientWidth * SHARPNESS;
    paper.height = paper.clientHeight * SHARPNESS;
    if (!picture.current) return;
    const drawn = new Image();
    drawn.onload = () => paper.getContext('2d')?.drawImage(drawn, 0, 0);
    drawn.src = picture.current;
  }, []);

  const report = (now: string) => {
    picture.current = now;
    setIsSigned(now !== '');
    onChange?.(now);
    if ((now !== '') !== isSigned) onSignedChange?.(now !== '');
  };
  const clear = () => {
    const paper = canvas.current;
    paper?.getContext('2d')?.clearRect(0, 0, paper.width, paper.height);
    setElectronic(undefined);
    report('');
  };
  const signByName = () => {
    const paper = canvas.current;
    if (!paper) return;
    const metadata = metadataOfNow(encounterId);
    writeSignature(paper, metadata);
    setElectronic(metadata);
    report(paper.toDataURL('image/png'));
  };
  // What was signed by name is one piece: a stroke added to it would belong to nobody.
  const pen = usePen(disabled === true || electronic !== undefined, report);
  useImperativeHandle(ref, () => ({
    toDataURL: () => picture.current,
    toFile: name => signatureFile(picture.current, name),
    isElectronic: electronic !== undefined,
    getSignatureMetadata: () => electronic,
    clear,
  }));

  return (
    <Input.Wrapper label={label} labelElement="div" labelProps={{ id }} error={error}>
      <div className="sg-pad" data-error={error ? true : undefined}>
        <canvas
          ref={canvas}
          role="img"
          aria-labelledby={label ? id : undefined}
          aria-label={label ? undefined : 'Signature'}
          {...pen}
        />
        {!isSigned && <span aria-hidden="true">{placeholder}</span>}
        {isSigned && !disabled && (
          <Button variant="subtle" color="gray" size="compact-sm" onClick={clear}>
            Clear
          </Button>
        )}
        {!isSigned && showESignature && (
          <Button variant="subtle" size="compact-sm" disabled={disabled} onClick={signByName}>
            Sign electronically
          </Button>
        )}
      </div>
      {electronic && (
        <Text role="status" size="xs" c="gray.7" mt={4}>
          Signed electronically by{' '}
          {[electronic.signedBy, electronic.designation, electronic.facility].filter(Boolean).join(', ')} ·{' '}
          {formatDateTime(electronic.signedAt, 'short')}
        </Text>
      )}
    </Input.Wrapper>
  );
}

export function TheatreBookingForm() {
  return null;
}

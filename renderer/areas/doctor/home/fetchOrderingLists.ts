/**
 * Medicines and tests are ordered without a connection too, from the copies that this device has by then. None of it
 * is needed to draw the page.
 */
export async function fetchOrderingLists(): Promise<void> {
  const [{ searchPrescribableDrugs }, { loadTests }] = await Promise.all([
    import('#areas/pharmacy/services/facilityFormularyCache'),
    import('../orders/dialogs/labTests'),
  ]);
  await searchPrescribableDrugs('', 1, { prices: false }).catch(() => {});
  await loadTests();
}

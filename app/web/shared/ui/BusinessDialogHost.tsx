/** Not built yet: shows the questions that operations ask the user. */
export const BusinessDialogHost = () => null;

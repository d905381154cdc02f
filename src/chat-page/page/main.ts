/** The entry of the script inside the conversation's web view. */
export {};

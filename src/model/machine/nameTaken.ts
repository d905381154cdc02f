/** How a machine says that a file or folder with the requested name already exists. */
export const NAME_TAKEN = /^(file already exists|EEXIST|ENOTEMPTY)/i;

/** The build puts a text file in the place of its import. */
declare module '*?raw' {
  const text: string;
  export default text;
}

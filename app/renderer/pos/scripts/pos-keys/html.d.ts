/** The build turns an imported fragment into the HTML that the online page contains. */
declare module '*.html' {
  const html: string;
  export default html;
}

/** Why something did not work, in the server's own words. */
export const Fault = ({ text }: { text: string | undefined }) =>
  text ? (
    <p className="mcp-fault" dir="auto" title={text}>
      {text}
    </p>
  ) : null

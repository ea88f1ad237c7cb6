import sys;[open(p,"w") for p in sys.argv[3:]]
